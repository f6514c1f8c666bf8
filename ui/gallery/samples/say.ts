import { useLanguage } from '../../shell/contexts/language.tsx';

/** The gallery's own texts stand beside each other here, not in the text tables of the application. */
export function useSay() {
  const { isRTL } = useLanguage();
  return (arabic: string, english: string) => (isRTL ? arabic : english);
}
