/*
 * Holds the window's theme and paints it on the document element. A page's theme takes precedence
 * over the user's own while it is set, and isn't stored. Painting in a layout effect comes before
 * the browser shows the render, so the old colours don't flash.
 */
import { createContext, type ReactNode, useContext, useLayoutEffect, useMemo, useState } from 'react';
import { store } from '../data/preferences.ts';

export type Theme = 'light' | 'dark';

const ThemeContext = createContext({
  theme: 'light' as Theme,
  setTheme: (_theme: Theme) => {},
  toggle: () => {},
  setPageTheme: (_theme: Theme | null) => {},
});

export const useTheme = () => useContext(ThemeContext);

export function ThemeProvider({ children }: { children: ReactNode }) {
  const [ownTheme, setTheme] = useState(paintedTheme);
  const [pageTheme, setPageTheme] = useState<Theme | null>(null);
  const theme = pageTheme ?? ownTheme;
  useLayoutEffect(() => paint(theme), [theme]);

  const context = useMemo(() => {
    const choose = (chosen: Theme) => {
      store('morvelo_theme', chosen);
      setTheme(chosen);
    };
    return {
      theme,
      setTheme: choose,
      setPageTheme,
      // Starts from the shown theme: with own light under a page's dark, it chooses and stores
      // light, and the page stays dark.
      toggle: () => choose(theme === 'dark' ? 'light' : 'dark'),
    };
  }, [theme]);

  return <ThemeContext value={context}>{children}</ThemeContext>;
}

/** `theme.js` has set the class by the stored theme, before the first paint. */
const paintedTheme = (): Theme => (document.documentElement.classList.contains('dark') ? 'dark' : 'light');

function paint(theme: Theme) {
  document.documentElement.classList.toggle('dark', theme === 'dark');
  document.documentElement.style.colorScheme = theme;
}
