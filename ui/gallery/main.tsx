/*
 * Mounts a single page of sample components into the `root` element. The query string is read
 * first, so the language preference is stored and the `dark` class is set before the first render.
 * `Gallery` then lays the samples out in one grid, inside the providers for theme, language, kit
 * and drafts.
 */
import '../styles/index.css';
import { createRoot } from 'react-dom/client';
import { LanguageProvider, useLanguage } from '../shell/contexts/language.tsx';
import { ThemeProvider } from '../shell/contexts/theme.tsx';
import { DraftsProvider } from '../shell/data/drafts.tsx';
import { store } from '../shell/data/preferences.ts';
import { KitProvider } from '../shell/kit/index.ts';
import { Buttons, Header } from './samples/buttons.tsx';
import { Badges, Figures, States } from './samples/display.tsx';
import { Choices, Fields, Settings } from './samples/fields.tsx';
import { Layers } from './samples/layers.tsx';
import { Order, Rows, Ticked } from './samples/lists.tsx';
import { Updates } from './samples/updates.tsx';

/**
 * Array order is page order. `Sample.name` becomes the React key, so two samples must not share a
 * function name.
 */
const SAMPLES = [
  Header,
  Buttons,
  Fields,
  Settings,
  Choices,
  Layers,
  Badges,
  Figures,
  Order,
  Ticked,
  Rows,
  States,
  Updates,
];

const wanted = new URLSearchParams(location.search);
// A missing `lang` gives `ar`, but a bare `?lang=` stores an empty string, because `??` replaces
// only null and undefined.
store('morvelo_lang', wanted.get('lang') ?? 'ar');
// Dark unless `theme` is exactly `light`.
document.documentElement.classList.toggle('dark', wanted.get('theme') !== 'light');

/** Every control of the kit, in `?lang=ar|en&theme=dark|light`. */
function Gallery() {
  const { dir } = useLanguage();
  return (
    <main dir={dir} className="page grid grid-cols-1 items-start gap-4 lg:grid-cols-2">
      {SAMPLES.map(Sample => (
        <Sample key={Sample.name} />
      ))}
    </main>
  );
}

createRoot(document.getElementById('root') as HTMLElement).render(
  <ThemeProvider>
    <LanguageProvider>
      <KitProvider>
        <DraftsProvider>
          <Gallery />
        </DraftsProvider>
      </KitProvider>
    </LanguageProvider>
  </ThemeProvider>,
);
