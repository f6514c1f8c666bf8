import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openPort } from './port.ts';

test('a port that another program had for a day is used again, with what the window keeps there', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'morvelo-port-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  async function portOfOneRun() {
    const { http, number } = await openPort(join(folder, 'port'));
    await once(http.close(), 'close');
    return number;
  }
  const usual = await portOfOneRun();
  const other = createServer().listen(usual, '127.0.0.1');
  await once(other, 'listening');
  const second = await portOfOneRun();
  expect(second).not.toBe(usual);
  expect(await portOfOneRun()).toBe(second);

  await once(other.close(), 'close');
  expect(await portOfOneRun()).toBe(usual);
});
