import type { ReactNode } from 'react';
import { useLanguage } from '../../contexts/language.tsx';

interface ChartTooltipProps {
  active?: boolean;
  label?: ReactNode;
  payload?: readonly { name?: string; dataKey?: string; value?: number; color?: string }[];
  /** What a series is called, by its name in the data. */
  labels?: Record<string, string>;
  formatValue?: (value: number) => string;
}

/** For recharts: `<Tooltip content={<ChartTooltip />} />`, which fills in what is hovered. */
export function ChartTooltip({
  active,
  label,
  payload = [],
  labels,
  formatValue = String,
}: ChartTooltipProps) {
  const { dir } = useLanguage();
  if (!active || payload.length === 0) return null;
  return (
    <div className="chart-tip" dir={dir}>
      {label !== undefined && label !== '' && <b>{label}</b>}
      {payload.map(({ dataKey = '', name = dataKey, value, color }) => (
        <span key={name}>
          {color && <i className="dot" style={{ background: color }} />}
          {name && `${labels?.[name] ?? name}:`} <b dir="ltr">{value !== undefined && formatValue(value)}</b>
        </span>
      ))}
    </div>
  );
}
