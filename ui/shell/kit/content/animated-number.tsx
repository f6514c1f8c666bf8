import { useEffect, useEffectEvent, useState } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { formatNumber } from '../../display/format.ts';

interface AnimatedNumberProps {
  value: number;
  /** In milliseconds. */
  duration?: number;
  format?: (value: number) => string;
}

/** Counts up or down to a new value, at first from 0. */
export function AnimatedNumber({ value, duration = 800, format }: AnimatedNumberProps) {
  const { language } = useLanguage();
  const [counted, setCounted] = useState(0);
  const [isStill] = useState(() => matchMedia('(prefers-reduced-motion: reduce)').matches);
  const countedSoFar = useEffectEvent(() => counted);

  useEffect(() => {
    const from = countedSoFar();
    if (isStill || from === value) return;
    let began: number | undefined;
    let frame = requestAnimationFrame(function step(now) {
      began ??= now;
      const progress = (now - began) / duration;
      if (!(progress < 1)) return setCounted(value);
      setCounted(from + (value - from) * (1 - (1 - progress) ** 3));
      frame = requestAnimationFrame(step);
    });
    return () => cancelAnimationFrame(frame);
  }, [value, duration, isStill]);

  const shown = isStill ? value : counted;
  return format ? format(shown) : formatNumber(shown, language);
}
