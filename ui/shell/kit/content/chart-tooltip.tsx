import type { ReactNode } from 'react';
import { useLanguage } from '../../contexts/language.tsx';

interface ChartTooltipProps {
  active?: boolean;
  label?: ReactNode;
  payload?: readonly { name?: ReactNode; value?: unknown; color?: string }[];
  format?: (value: number) => string;
}

/** For recharts: `<Tooltip content={<ChartTooltip />} />`, which fills in everything but `format`. */
export function ChartTooltip({ active, label, payload = [], format = String }: ChartTooltipProps) {
  const { dir } = useLanguage();
  if (!active) return null;
  return (
    <div className="chart-tip" dir={dir}>
      <b>{label}</b>
      {payload.map(({ name, value, color }) => (
        <span key={String(name)}>
          <i className="dot" style={{ background: color }} />
          {name}: <b>{format(Number(value))}</b>
        </span>
      ))}
    </div>
  );
}
