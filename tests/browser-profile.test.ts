/*
 * Uses a browser window for two pages, lets the browser shut itself down, then searches the files
 * left in its profile folder for the key that let the window in.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startCentre } from './support/centre.ts';
import { PATIENCE_MS } from './support/patience.ts';
import { openShellWindow } from './support/shell-window.ts';

const { host } = await startCentre();

test(
  "after a day's work the secret that admits the window is in no file of the browser's",
  async () => {
    const { browser, profile, morveloKey, open } = await openShellWindow(host);
    for (const path of ['/students', '/groups']) await open(path);
    // A rejection is ignored because the connection may drop before the reply arrives; the next
    // line is the real wait.
    browser.send('Browser.close').catch(() => {});
    await browser.ended; // `close` would kill a slow browser before it has written its files

    const files = readdirSync(profile, { recursive: true, withFileTypes: true }).filter(file =>
      file.isFile(),
    );
    // Searches raw bytes, so binary files count too.
    const holding = (text: string) =>
      files
        .filter(file => readFileSync(join(file.parentPath, file.name)).includes(text))
        .map(({ name }) => name);
    expect(holding('written')).not.toEqual([]); // shows that the search works
    expect(holding(morveloKey)).toEqual([]);
  },
  4 * PATIENCE_MS,
);
