interface RingGaugeProps {
  value: number;
  max: number;
  label: string;
}

const RING = { cx: 34, cy: 34, r: 31, fill: 'none', strokeWidth: 6 };

export function RingGauge({ value, max, label }: RingGaugeProps) {
  const filled = Math.min(1, Math.max(0, value / (max > 0 ? max : 1)));
  return (
    <div className="grid flex-none place-items-center *:[grid-area:1/1]" dir="ltr">
      <svg width={68} height={68} className="-rotate-90" aria-hidden>
        <circle {...RING} stroke="var(--line)" />
        {filled > 0 && (
          <circle
            {...RING}
            stroke="var(--primary)"
            strokeLinecap="round"
            pathLength={1}
            strokeDasharray={`${filled} 1`}
          />
        )}
      </svg>
      <span className="num font-semibold text-sm">{label}</span>
    </div>
  );
}
