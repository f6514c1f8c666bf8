import type { ReactNode } from 'react';
import { type OfferedHours, placeOf } from '../../../common/schedule.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { formatWeekdays } from '../../shell/display/weekdays.ts';
import { Ltr } from '../../shell/kit/index.ts';

interface ChoicesProps<Item> {
  items: Item[];
  value: string;
  onChange: (id: string) => void;
  empty?: string;
  /** The text below an item's name. */
  children?: (item: Item) => ReactNode;
}

/** Selects one item, with buttons large enough for a phone. */
export function Choices<Item extends { id: string; name: ReactNode }>(props: ChoicesProps<Item>) {
  const { items, value, onChange, empty, children } = props;
  if (items.length === 0) return <p className="well muted text-center">{empty}</p>;
  return (
    <div className="flex flex-col gap-2">
      {items.map(item => (
        <button
          key={item.id}
          type="button"
          className="choice h-auto min-h-12 flex-col items-start gap-0.5 py-2.5 ps-4 pe-8 text-start"
          aria-pressed={item.id === value}
          onClick={() => onChange(item.id)}
        >
          <span>{item.name}</span>
          {children && <span className="muted font-normal text-sm">{children(item)}</span>}
        </button>
      ))}
    </div>
  );
}

export function ScheduleLines({ lines }: { lines: OfferedHours[] }) {
  const { t } = useLanguage();
  return lines.map(({ days, hours, ...line }) => {
    const place = placeOf(line, t);
    return (
      <span key={days[0]} className="block">
        {formatWeekdays(days, t)}
        {hours && ' • '}
        <Ltr>{hours}</Ltr>
        {place && ' • '}
        <bdi>{place}</bdi>
      </span>
    );
  });
}
