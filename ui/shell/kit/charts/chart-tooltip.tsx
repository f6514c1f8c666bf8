import type { ReactNode } from 'react';
import { useLanguage } from '../../contexts/language.tsx';

interface ChartTooltipProps {
  active?: boolean;
  label?: ReactNode;
  payload?: readonly { name?: string; dataKey?: string; value?: number; color?: string }[];
  /** The title of each series, by its name in the data. */
  labels?: Record<string, string>;
  formatValue?: (value: number) => string;
}

/** For recharts, which sets the properties: `<Tooltip content={<ChartTooltip />} />`. */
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
