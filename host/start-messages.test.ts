import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

test.runIf(process.platform === 'linux')('who has no browser is told why nothing opens', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'morvelo-no-browser-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const shown = join(folder, 'shown');
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho "$@" > '${shown}'`, { mode: 0o755 });
  const host = spawn(process.execPath, ['host/main.ts'], {
    env: { PATH: folder, DISPLAY: ':0', DATABASE_URL: '', MORVELO_USER_DATA: folder },
  });
  expect(await once(host, 'exit')).toEqual([1, null]);

  const file = join(folder, 'start-failure.txt');
  const message = readFileSync(shown, 'utf8');
  for (const text of ['مفيش متصفح على الجهاز', 'no browser on this computer', file])
    expect(message).toContain(text);
  expect(readFileSync(file, 'utf8')).toContain('Install Google Chrome');
});
