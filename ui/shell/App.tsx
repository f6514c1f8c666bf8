/*
 * Nests the providers so that the kit can use both the language and the theme.
 */
import { KitProvider } from './kit/index.ts';
import { LanguageProvider } from './language.tsx';
import { ThemeProvider } from './theme.tsx';

export function App() {
  return (
    <ThemeProvider>
      <LanguageProvider>
        <KitProvider>…</KitProvider>
      </LanguageProvider>
    </ThemeProvider>
  );
}
