import { CartesianGrid, Line, LineChart, Pie, PieChart, Tooltip, XAxis, YAxis } from 'recharts';
import { ChartTooltip } from './chart-tooltip.tsx';

const FILLING = { responsive: true, width: '100%', height: '100%' } as const;
const AXIS = { axisLine: false, tickLine: false, tick: { fill: 'var(--chart-axis)', fontSize: 12 } };

export interface TrendProps {
  data: readonly { month: string }[];
  /** The field of `data` that is drawn. `name` is its title. */
  field: string;
  name: string;
}

export const Trend = ({ data, field, name }: TrendProps) => (
  <LineChart {...FILLING} data={data} title={name} margin={{ top: 8, right: 8 }}>
    <CartesianGrid vertical={false} stroke="var(--chart-grid)" strokeDasharray="3 4" />
    <XAxis {...AXIS} dataKey="month" tickMargin={8} padding={{ left: 20, right: 20 }} />
    <YAxis {...AXIS} allowDecimals={false} width={44} />
    <Tooltip
      content={<ChartTooltip labels={{ [field]: name }} />}
      cursor={{ stroke: 'var(--line-strong)' }}
    />
    <Line
      type="monotone"
      dataKey={field}
      stroke="var(--chart-1)"
      strokeWidth={2}
      dot={{ r: 4, fill: 'var(--surface)' }}
      activeDot={{ r: 6, stroke: 'var(--surface)' }}
      animationDuration={600}
    />
  </LineChart>
);

export interface DonutProps {
  slices: { name: string; value: number; fill: string }[];
  innerRadius: number;
  outerRadius: number;
  /** Degrees between two slices. */
  paddingAngle: number;
  formatValue?: (value: number) => string;
}

export const Donut = ({ slices, formatValue, ...shape }: DonutProps) => (
  <PieChart {...FILLING}>
    <Pie
      {...shape}
      data={slices}
      dataKey="value"
      startAngle={90}
      endAngle={-270}
      stroke="var(--surface)"
      animationBegin={0}
      animationDuration={600}
    />
    <Tooltip content={<ChartTooltip formatValue={formatValue} />} />
  </PieChart>
);
