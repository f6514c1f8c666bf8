/*
 * Shows how long ago `of` was, in the user's language, keeping the exact value in dateTime.
 */
import { useLanguage } from '../../shell/contexts/language.tsx';
import { supportRelativeTime } from './relative-time.ts';

export function Age({ of }: { of: string }) {
  const { language } = useLanguage();
  return (
    <time dateTime={of} className="shrink-0 text-xs text-ink-3">
      {supportRelativeTime(of, language)}
    </time>
  );
}
