interface RingGaugeProps {
  value: number;
  max: number;
  size?: number;
  strokeWidth?: number;
  label?: string;
}

export function RingGauge({ value, max, size = 64, strokeWidth = 6, label }: RingGaugeProps) {
  const filled = Math.min(1, Math.max(0, value / (max > 0 ? max : 1)));
  const ring = { cx: size / 2, cy: size / 2, r: (size - strokeWidth) / 2, fill: 'none', strokeWidth };
  return (
    <div className="grid flex-none place-items-center *:[grid-area:1/1]" dir="ltr">
      <svg width={size} height={size} className="-rotate-90" aria-hidden>
        <circle {...ring} stroke="var(--line)" />
        {filled > 0 && (
          <circle
            {...ring}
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
