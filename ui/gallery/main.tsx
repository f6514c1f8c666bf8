import '../styles/index.css';
import { createRoot } from 'react-dom/client';
import { LanguageProvider, useLanguage } from '../shell/contexts/language.tsx';
import { ThemeProvider } from '../shell/contexts/theme.tsx';
import { store } from '../shell/data/storage.ts';
import { KitProvider } from '../shell/kit/index.ts';
import { SAMPLES } from './samples.tsx';
import { Updates } from './updates.tsx';

const wanted = new URLSearchParams(location.search);
store('morvelo_lang', wanted.get('lang') ?? 'ar');
document.documentElement.classList.toggle('dark', wanted.get('theme') !== 'light');

/** Every control of the kit, in `?lang=ar|en&theme=dark|light`. */
function Gallery() {
  const { dir } = useLanguage();
  return (
    <main dir={dir} className="page grid grid-cols-1 items-start gap-4 lg:grid-cols-2">
      {[...SAMPLES, Updates].map(Sample => (
        <Sample key={Sample.name} />
      ))}
    </main>
  );
}

createRoot(document.getElementById('root') as HTMLElement).render(
  <ThemeProvider>
    <LanguageProvider>
      <KitProvider>
        <Gallery />
      </KitProvider>
    </LanguageProvider>
  </ThemeProvider>,
);
