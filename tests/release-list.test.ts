/*
 * Runs the two steps of a release against a temporary output folder and a small local server that
 * plays the published list. Each round takes the published list first, then publishes this
 * platform's release, and reads the resulting file back with the public key. The variable
 * `published` drives the server: while it is undefined the answer is 404, afterwards 200 with the
 * list.
 */
import { generateKeyPairSync } from 'node:crypto';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { PLATFORM, readReleaseList, signReleaseList } from '../host/update/feed.ts';
import { listen } from '../local/stand-ins/listen.ts';
import { publishRelease, takePublishedList } from '../package/index.ts';

test('each system adds its releases to the list that is published, and takes none away', async () => {
  const output = mkdtempSync(join(tmpdir(), 'morvelo-releases-'));
  const { privateKey: key, publicKey } = generateKeyPairSync('ed25519');
  const packaging = { version: '1.1.0', output, key, compression: 1 };
  const listFile = join(output, 'releases/releases.json');
  const platforms = () =>
    readReleaseList(readFileSync(listFile, 'utf8'), publicKey).map(({ platform }) => platform);
  const application = join(output, 'application');
  mkdirSync(application);

  let published: string | undefined;
  const server = createServer((_, response) => response.writeHead(published ? 200 : 404).end(published));
  const address = `http://127.0.0.1:${await listen(server)}/releases.json`;
  onTestFinished(() => {
    server.close();
    rmSync(output, { recursive: true });
  });

  await takePublishedList(address, packaging); // no release yet
  await publishRelease(application, packaging);
  expect(platforms()).toEqual([PLATFORM]);

  const other = {
    version: '1.1.0',
    date: '',
    platform: 'another',
    file: '',
    size: 1,
    sha512: '',
    columns: {},
  };
  // Signed with the same key as the release, since a list with a foreign signature is refused, as
  // the last step shows.
  published = signReleaseList([other], key);
  const copy = join(output, 'copy.json');
  writeFileSync(copy, published);
  // The published list may be given as a web address or as a file. Both rounds must end with
  // exactly two entries, so this platform's own release is not added twice.
  for (const source of [address, copy]) {
    await takePublishedList(source, packaging);
    await publishRelease(application, packaging);
    expect(platforms()).toEqual([PLATFORM, 'another']);
    expect(readReleaseList(readFileSync(listFile, 'utf8'), publicKey).at(-1)).toEqual(other);
  }

  // Even an empty list is refused if another key has signed it.
  published = signReleaseList([], generateKeyPairSync('ed25519').privateKey);
  await expect(takePublishedList(address, packaging)).rejects.toThrow('signature');
});
