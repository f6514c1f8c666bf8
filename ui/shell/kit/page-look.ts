import { useLayoutEffect } from 'react';
import { type Language, useLanguage } from '../contexts/language.tsx';
import { type Theme, useTheme } from '../contexts/theme.tsx';

/**
 * For a page that fills the window and has a language and a theme of its own. While it is shown, all else
 * follows it too: selects, calendars, dialogs, toasts and `t`. What the staff chose stays stored, and returns.
 */
export function usePageLook(language: Language, theme: Theme) {
  const { setPageLanguage } = useLanguage();
  const { setPageTheme } = useTheme();
  useLayoutEffect(() => {
    setPageLanguage(language);
    setPageTheme(theme);
    return () => {
      setPageLanguage(null);
      setPageTheme(null);
    };
  }, [language, theme, setPageLanguage, setPageTheme]);
}
