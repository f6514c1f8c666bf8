import { Check } from 'lucide-react';
import { cx } from '../../shell/kit/index.ts';

interface BookingStepIndicatorProps {
  labels: string[];
  /** -1 before the first step. */
  current: number;
  onJump?: (step: number) => void;
}

export function BookingStepIndicator({ labels, current, onJump }: BookingStepIndicatorProps) {
  const Circle = onJump ? 'button' : 'span';
  return (
    <ol className="flex">
      {labels.map((label, step) => (
        <li
          key={label}
          aria-current={step === current ? 'step' : undefined}
          className="relative flex min-w-0 flex-1 flex-col items-center gap-1.5 text-center text-xs"
        >
          {step > 0 && (
            <span
              className={cx(
                'absolute end-[calc(50%+20px)] top-[15px] h-0.5 w-[calc(100%-40px)]',
                step <= current ? 'bg-primary' : 'bg-line-strong',
              )}
            />
          )}
          <Circle
            {...(onJump && {
              type: 'button',
              'aria-label': `${step + 1} ${label}`,
              onClick: () => onJump(step),
            })}
            className={cx(
              'grid size-8 place-items-center rounded-full font-semibold text-sm',
              step < current && 'bg-primary text-on-primary',
              step === current && 'border-2 border-primary text-primary-ink',
              step > current && 'bg-surface-2 text-ink-2',
            )}
          >
            {step < current ? <Check /> : step + 1}
          </Circle>
          <span className={cx('px-0.5', step === current ? 'font-semibold' : 'text-ink-2')}>{label}</span>
        </li>
      ))}
    </ol>
  );
}
