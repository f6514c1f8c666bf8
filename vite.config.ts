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

/** Who takes one piece from the `index.ts` of a family or of the kit gets that piece, and not all beside it. */
const onlyWhatIsUsed: Plugin = {
  name: 'only-what-is-used',
  apply: 'build',
  transform: {
    filter: { id: /\/ui\/(pages|shell\/kit)\/.*\.tsx?$/ },
    handler: () => ({ moduleSideEffects: false }),
  },
};

/** Each formula font is there in three formats, of which every browser that can show the window takes the first. */
const smallestFonts: Plugin = {
  name: 'smallest-fonts',
  enforce: 'pre',
  transform: {
    filter: { id: /katex\.min\.css/ },
    handler: code => code.replace(/,url\([^)]+\.(woff|ttf)\) format\("\w+"\)/g, ''),
  },
};

export default defineConfig({
  root: 'ui',
  plugins: [react(), tailwindcss(), hostSettings, onlyWhatIsUsed, smallestFonts],
  build: {
    outDir: '../dist/ui',
    emptyOutDir: true,
    chunkSizeWarningLimit: 1000,
    license: { fileName: 'licenses.md' },
  },
});
