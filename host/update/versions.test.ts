import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { neededVersions } from './versions.ts';

test('users who have left a shared computer don’t fill its disk with the versions that they had', () => {
  const installation = mkdtempSync(join(tmpdir(), 'installation-'));
  onTestFinished(() => rmSync(installation, { recursive: true }));
  const versions = Array.from({ length: 9 }, (_, i) => `1.${i}.0`);
  for (const [i, version] of versions.entries()) {
    mkdirSync(join(installation, 'versions', version, 'host'), { recursive: true });
    writeFileSync(join(installation, 'versions', version, 'host/main.mjs'), '');
    writeFileSync(join(installation, `history-${i}`), JSON.stringify({ [version]: 10 }));
  }
  writeFileSync(join(installation, 'current'), '1.8.0');
  expect([...new Set(neededVersions(installation, '1.8.0'))]).toEqual(['1.8.0', '1.7.0', '1.6.0', '1.5.0']);
});
