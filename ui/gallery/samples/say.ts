import { useLanguage } from '../../shell/contexts/language.tsx';

/** Texts that only the gallery shows, written in both languages where they are used. */
export function useSay() {
  const { isRTL } = useLanguage();
  return (arabic: string, english: string) => (isRTL ? arabic : english);
}
