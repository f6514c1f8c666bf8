/*
 * Runs a small program as the newer of two installed versions, lets it end in different ways and
 * checks which version is current afterwards. Its exit handler decides from the exit code whether
 * the older version takes over; the older one then leaves its first argument in a file, which
 * proves that it was started and what it was told.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { PATIENCE_MS } from '../../tests/support/patience.ts';
import { REQUIREMENT_MISSING } from '../launch.ts';
import { makeCurrent } from './versions.ts';

const OLD = '1.9.0';
const NEW = '1.10.0';

/**
 * The folder gets a shell script under the name of the Node.js program, which passes its arguments
 * on to the running one. The exit handler is registered before the given program runs, so it also
 * catches a program that ends at once.
 */
function install(installation: string, version: string, program: string) {
  const folder = join(installation, 'versions', version);
  mkdirSync(join(folder, 'host'), { recursive: true });
  const node = `#!/bin/sh\nexec "${process.execPath}" "$@"`;
  writeFileSync(join(folder, basename(process.execPath)), node, { mode: 0o755 });
  writeFileSync(
    join(folder, 'host/main.mjs'),
    `import { startPreviousIfFailed } from '${import.meta.dirname}/versions.ts';
    process.once('exit', code => startPreviousIfFailed('${folder}', code));
    ${program}`,
  );
  return folder;
}

test.each([
  ['whose window is closed', 'process.exit(0)', false],
  ['that finds no browser', `process.exit(${REQUIREMENT_MISSING})`, false],
  ['that fails to start', 'process.exit(1)', true],
  ['that breaks off while it runs', 'setTimeout(() => nothing.there, 100)', true],
  ['that has nothing to do before its window is open', 'await new Promise(() => {})', true],
])('after a version %s', async (_, program, isAtFault) => {
  const installation = mkdtempSync(join(tmpdir(), 'installation-'));
  onTestFinished(() => rmSync(installation, { recursive: true }));
  // The file can exist for a moment before its content does, so the wait below asks for text and
  // not just for the file.
  const note = join(installation, 'note');
  install(
    installation,
    OLD,
    `(await import('node:fs')).writeFileSync('${note}', process.argv[2]); process.exit(1)`,
  );
  const folder = install(installation, NEW, program);
  makeCurrent(installation, NEW, OLD);

  // The exit handler does its work before the process ends, so `current` can be read as soon as
  // this returns. Only the older version may still be on its way.
  spawnSync(process.execPath, [join(folder, 'host/main.mjs')]);
  const current = readFileSync(join(installation, 'current'), 'utf8');
  // After a fault the older version stands alone, with no second line, so nothing is left to take
  // its place.
  expect(current).toBe(isAtFault ? OLD : `${NEW}\n${OLD}`);
  if (!isAtFault) return expect(existsSync(join(installation, 'failed'))).toBe(false);
  // The old version is told which version it replaces. If it fails too, no other is started.
  await vi.waitUntil(() => existsSync(note) && readFileSync(note, 'utf8'), PATIENCE_MS);
  expect(readFileSync(note, 'utf8')).toBe(`--instead-of=${NEW}`);
  expect(readFileSync(join(installation, 'failed'), 'utf8')).toBe(NEW);
});
