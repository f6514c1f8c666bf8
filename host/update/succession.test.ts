import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ANOTHER_RUNS } from '../launch.ts';
import { UpdateError } from './feed.ts';
import { dismissSuccessor, filesOf, findSuccessor, runSuccessor } from './succession.ts';
import { assertFit } from './trial.ts';

const NEW = '1.10.0-new';
const OPENS = `process.send('opened', () => process.disconnect());`;
/** As long as the test does. */
const STAYS = `
  import { existsSync } from 'node:fs';
  setInterval(() => existsSync(import.meta.filename) || process.exit(), 100);`;

/** An installation of 1.9.0 in which a newer version waits, whose program is the script. */
function install(script: string) {
  const installation = mkdtempSync(join(tmpdir(), 'installation-'));
  onTestFinished(() => rmSync(installation, { recursive: true }));
  const version = join(installation, 'versions', NEW);
  mkdirSync(join(version, 'host'), { recursive: true });
  writeFileSync(join(version, 'host/main.mjs'), script);
  symlinkSync(process.execPath, join(version, basename(process.execPath)));
  writeFileSync(join(installation, 'current'), '1.9.0');
  writeFileSync(join(installation, 'waiting'), NEW);
  return installation;
}

const patience = { untilWindow: 60, withWindow: 60 };

test('a version that has worked becomes the current one', async () => {
  const installation = install(OPENS + STAYS);
  expect(await runSuccessor(installation, NEW, { ...patience, withWindow: 0 })).toBeNull();
  expect(readFileSync(filesOf(installation).current, 'utf8')).toBe(NEW);
  expect(findSuccessor(installation)).toBeNull();
});

test('a version that has worked stays although it has fetched the next one meanwhile', async () => {
  const installation = install(OPENS + STAYS);
  const next = '1.11.0-next';
  writeFileSync(filesOf(installation).waiting, next);
  expect(await runSuccessor(installation, NEW, { ...patience, withWindow: 0 })).toBeNull();
  expect(readFileSync(filesOf(installation).current, 'utf8')).toBe(NEW);
  expect(findSuccessor(installation)).toBe(next);
});

test('a version from before all this, which ends with its parent, is not left alone', async () => {
  const installation = install(`
    import { writeFileSync } from 'node:fs';
    process.once('disconnect', () => process.exit());
    process.send('opened');
    setTimeout(() => {
      writeFileSync(import.meta.dirname + '/closed', '');
      process.exit();
    }, 1000);`);
  await runSuccessor(installation, NEW, { ...patience, withWindow: 0 });
  expect(readFileSync(filesOf(installation).current, 'utf8')).toBe(NEW);
  expect(existsSync(join(installation, 'versions', NEW, 'host/closed'))).toBe(true);
});

test('a version that has failed for another user of the computer does not become the current one', async () => {
  const installation = install(OPENS + STAYS);
  dismissSuccessor(installation, { folder: NEW, cause: new Error('It ended') });
  expect(await runSuccessor(installation, NEW, { ...patience, withWindow: 0 })).toBeNull();
  expect(readFileSync(filesOf(installation).current, 'utf8')).toBe('1.9.0');
});

test.each([
  ['was closed soon', OPENS],
  ['found another copy running', `process.exit(${ANOTHER_RUNS})`],
])('a version that %s is tried again at the next start', async (_, script) => {
  const installation = install(script);
  expect(await runSuccessor(installation, NEW, patience)).toBeNull();
  expect(findSuccessor(installation)).toBe(NEW);
});

test.each([
  ['dies at its start', 'process.exit(1)', {}],
  ['leaves without a window', '', {}],
  ['never opens its window', STAYS, { untilWindow: 1 }],
  ['dies soon after its window has opened', `${OPENS} process.exitCode = 1`, {}],
])('a version that %s gives way for good', async (_, script, limits) => {
  const installation = install(script);
  const failure = await runSuccessor(installation, NEW, { ...patience, ...limits });
  expect(findSuccessor(installation)).toBe(NEW); // until the version before it has opened
  dismissSuccessor(installation, failure ?? expect.fail('It has not failed'));
  expect(findSuccessor(installation)).toBeNull();
  expect(() => assertFit('1.10.0', filesOf(installation).failures)).toThrow(UpdateError);
  expect(readFileSync(filesOf(installation).current, 'utf8')).toBe('1.9.0');
});

test('a version whose program was taken away is fetched again the next day', async () => {
  const installation = install('');
  rmSync(join(installation, 'versions', NEW, basename(process.execPath)));
  const failure = await runSuccessor(installation, NEW, patience);
  dismissSuccessor(installation, failure ?? expect.fail('It has not failed'));
  const isFit = () => assertFit('1.10.0', filesOf(installation).failures);
  expect(isFit).toThrow(UpdateError);
  vi.useFakeTimers({ now: Date.now() + 24 * 60 * 60 * 1000, toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  expect(isFit).not.toThrow();
});

test('after a new installation by hand, an older version that still waits is forgotten', () => {
  const installation = install('');
  writeFileSync(filesOf(installation).current, '1.11.0');
  expect(findSuccessor(installation)).toBeNull();
});
