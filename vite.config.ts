import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { screenSettings } from './host/settings.ts';

/** What the host adds to the page; the development server serves the page without it. */
const hostSettings: Plugin = {
  name: 'host-settings',
  apply: 'serve',
  transformIndexHtml: () => [
    { tag: 'meta', attrs: { name: 'morvelo-settings', content: JSON.stringify(screenSettings()) } },
  ],
};

/** Importing one thing from the `index.ts` of the kit or of a family of pages doesn't load the rest of its folder. */
const onlyWhatIsUsed: Plugin = {
  name: 'only-what-is-used',
  apply: 'build',
  transform: {
    filter: { id: /\/ui\/(pages|shell\/kit)\/.*\.tsx?$/ },
    handler: () => ({ moduleSideEffects: false }),
  },
};

/**
 * FullCalendar adds its styles to the open page. A font and variables of the root among them would make the browser lay
 * out the whole page anew.
 */
const calendarStyles: Plugin = {
  name: 'calendar-styles',
  apply: 'build',
  transform: {
    filter: { id: /@fullcalendar/ },
    handler: code => code.replaceAll(':root{', '.fc{').replace(/@font-face{[^}]*}/, ''),
  },
};

export default defineConfig({
  root: 'ui',
  plugins: [react(), tailwindcss(), hostSettings, onlyWhatIsUsed, calendarStyles],
  build: {
    outDir: '../dist/ui',
    emptyOutDir: true,
    chunkSizeWarningLimit: 1000,
    rolldownOptions: {
      output: {
        codeSplitting: {
          // One file instead of dozens, for which the first visit to a page would wait. Not the large phone library.
          groups: [{ name: 'shared', test: /\/(ui\/shell|common)\/(?!.*phone)|lucide/, minShareCount: 3 }],
        },
      },
    },
    license: { fileName: 'licenses.md' },
  },
});
