import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openPort } from './port.ts';

vi.mock('node:fs', async original => {
  const files = await original<typeof import('node:fs')>();
  return { ...files, readFileSync: vi.fn(files.readFileSync) };
});

function useFile() {
  const folder = mkdtempSync(join(tmpdir(), 'morvelo-port-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return async function portOfOneRun() {
    const { http, number } = await openPort(join(folder, 'port'));
    await once(http.close(), 'close');
    return number;
  };
}

test('a port that another program had for a day is used again, with what the window keeps there', async () => {
  const portOfOneRun = useFile();
  const usual = await portOfOneRun();
  const other = createServer().listen(usual, '127.0.0.1');
  await once(other, 'listening');
  const second = await portOfOneRun();
  expect(second).not.toBe(usual);
  expect(await portOfOneRun()).toBe(second);

  await once(other.close(), 'close');
  expect(await portOfOneRun()).toBe(usual);
});

test('a port whose file a scanner holds is used again, at the latest when the scanner has left', async () => {
  const portOfOneRun = useFile();
  const hold = () => {
    throw Object.assign(new Error('held'), { code: 'EBUSY' });
  };
  const usual = await portOfOneRun();
  vi.mocked(readFileSync).mockImplementationOnce(hold);
  expect(await portOfOneRun()).toBe(usual);

  const read = vi.mocked(readFileSync).getMockImplementation() as typeof readFileSync;
  vi.mocked(readFileSync).mockImplementation(hold);
  expect(await portOfOneRun()).not.toBe(usual);
  vi.mocked(readFileSync).mockImplementation(read);
  expect(await portOfOneRun()).toBe(usual);
});
