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

export default defineConfig({
  root: 'ui',
  plugins: [react(), tailwindcss(), hostSettings],
  build: { outDir: '../dist/ui', emptyOutDir: true, chunkSizeWarningLimit: 1000 },
});
