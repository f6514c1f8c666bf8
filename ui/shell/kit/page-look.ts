import { useLayoutEffect } from 'react';
import { type Language, useLanguage } from '../contexts/language.tsx';
import { type Theme, useTheme } from '../contexts/theme.tsx';

/** For a page with its own language and theme. The whole window uses them until the page is left. */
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
