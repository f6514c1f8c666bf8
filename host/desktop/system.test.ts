import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openInBrowser, readListSeparator } from './system.ts';

test.runIf(process.platform === 'linux')(
  'an address reaches the default browser as it is and without our secrets, or fails',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'morvelo-open-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    vi.stubEnv('PATH', folder);
    vi.stubEnv('DATABASE_URL', 'postgres://centre:secret@db');
    vi.stubEnv('INTEGRATION_TOKEN_KEY', 'secret');
    const opener = join(folder, 'xdg-open');
    const opened = join(folder, 'opened');

    await expect(openInBrowser('https://example.com')).rejects.toThrow('ENOENT');

    writeFileSync(opener, `#!/bin/sh\necho "$# $1$DATABASE_URL$INTEGRATION_TOKEN_KEY" > ${opened}`);
    chmodSync(opener, 0o755);
    await openInBrowser('HTTPS://Example.com/a?b=$(id)&c="d e"&m=مركز');
    expect(readFileSync(opened, 'utf8')).toBe(
      '1 HTTPS://Example.com/a?b=$(id)&c=%22d%20e%22&m=%D9%85%D8%B1%D9%83%D8%B2\n',
    );

    writeFileSync(opener, '#!/bin/sh\nexit 3');
    await expect(openInBrowser('https://example.com')).rejects.toThrow('could not be opened');
    await expect(openInBrowser('file:///etc/hosts')).rejects.toThrow('only http/https');
  },
);

test.each([
  ['\r\nHKEY_CURRENT_USER\\Control Panel\\International\r\n    sList    REG_SZ    ;\r\n\r\n', ';'],
  ['    sList    REG_SZ    .\r\n', ','],
  ['', ','],
])('the registry answers %j, and cells are parted by %j', (answer, separator) => {
  expect(readListSeparator(answer)).toBe(separator);
});
