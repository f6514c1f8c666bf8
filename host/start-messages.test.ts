/*
 * Starts the real host without something it needs and checks what the user is told. A fake
 * `zenity`, the only program on the `PATH`, writes its arguments to a file, which shows the
 * dialog's text without a screen.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { REQUIREMENT_MISSING } from './launch.ts';

// An empty `user` makes the temporary folder itself the data folder. `zenity/user` lies beneath a
// regular file, so creating it fails with ENOTDIR.
test.runIf(process.platform === 'linux').each([
  { lack: 'browser', user: '', texts: ['مفيش متصفح على الجهاز', 'no browser on this computer'] },
  { lack: 'place for its files', user: 'zenity/user', texts: ['مش عارف يحفظ', "can't save anything"] },
])('who has no $lack is told why nothing opens', async ({ user, texts }) => {
  const folder = mkdtempSync(join(tmpdir(), 'morvelo-no-browser-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const shown = join(folder, 'shown');
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho "$@" > '${shown}'`, { mode: 0o755 });
  const host = spawn(process.execPath, ['host/main.ts'], {
    env: {
      PATH: folder,
      TMPDIR: folder,
      DISPLAY: ':0',
      DATABASE_URL: '',
      MORVELO_USER_DATA: join(folder, user),
    },
  });
  expect(await once(host, 'exit')).toEqual([REQUIREMENT_MISSING, null]);

  const file = join(folder, 'start-failure.txt');
  const message = readFileSync(shown, 'utf8');
  // The dialog must have both languages and the path of the file with the details.
  for (const text of [...texts, file]) expect(message).toContain(text);
  expect(readFileSync(file, 'utf8')).toMatch(/Install Google Chrome|ENOTDIR/);
});
