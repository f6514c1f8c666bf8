/*
 * Keeps objects in memory and as files in one folder, and serves them over HTTP. The files are
 * loaded once at the start; after that reads come from memory, while uploads and removals change
 * both. To upload, a client gets an address from `presign` and sends a PUT there before it
 * expires, with the content type it was signed for.
 */
import { createHmac, randomBytes } from 'node:crypto';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { listen } from './listen.ts';

interface StoredObject {
  key: string;
  contentType: string;
  bytes: Buffer;
}

const UPLOAD_WINDOW_MS = 5 * 60_000;

export type Storage = Awaited<ReturnType<typeof startStorage>>;

/** Everybody can read all objects. Writing needs an address from `presign`. */
export async function startStorage(folder: string) {
  // Made anew at each start, so upload addresses from an earlier run are refused.
  const secret = randomBytes(32);
  const objects = await readObjects(folder);
  const find = (key: string) => objects.find(object => object.key === key);

  // JSON keeps the borders between the parts: `a`, `bc` and `ab`, `c` would be the same text if
  // simply joined.
  const sign = (...parts: string[]) =>
    createHmac('sha256', secret).update(JSON.stringify(parts)).digest('base64url');

  async function put(key: string, contentType: string, bytes: Buffer) {
    // Removes the old object first, so that a key occurs only once in the list.
    await remove(key);
    objects.push({ key, contentType, bytes });
    await writeFile(fileOf(key), Buffer.concat([Buffer.from(`${contentType}\n`), bytes]));
  }

  async function remove(key: string) {
    const index = objects.findIndex(object => object.key === key);
    if (index < 0) return;
    objects.splice(index, 1);
    await rm(fileOf(key), { force: true });
  }

  // Encoding the slashes keeps all files directly in the folder: `a/b.png` becomes `a%2Fb.png`.
  // `readObjects` decodes the name to get the key back.
  const fileOf = (key: string) => join(folder, encodeURIComponent(key));

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const { pathname, searchParams } = new URL(request.url ?? '/', url);
    const key = decodeURIComponent(pathname.slice(1));

    if (request.method === 'PUT') {
      const contentType = request.headers['content-type'] ?? '';
      const expires = searchParams.get('expires') ?? '';
      const signed = searchParams.get('signature') === sign(key, contentType, expires);
      // Read before the check, so that the client has finished sending when a refusal arrives.
      const bytes = await buffer(request);
      if (!signed || Number(expires) < Date.now())
        return response.writeHead(403).end('SignatureDoesNotMatch');
      await put(key, contentType, bytes);
      return response.end();
    }
    const object = find(key);
    if (!object) return response.writeHead(404).end();
    return response.writeHead(200, { 'Content-Type': object.contentType }).end(object.bytes);
  }

  const server = createServer((request, response) => {
    answer(request, response).catch(error => response.writeHead(500).end(String(error)));
  });
  const url = `http://127.0.0.1:${await listen(server)}`;

  return {
    url,
    objects,
    remove,
    presign(key: string, contentType: string) {
      const expires = String(Date.now() + UPLOAD_WINDOW_MS);
      const query = new URLSearchParams({ expires, signature: sign(key, contentType, expires) });
      // Encodes each segment but leaves the slashes as part of the path. `answer` decodes the path
      // as a whole and gets the same key, which the signature needs.
      return `${url}/${key.split('/').map(encodeURIComponent).join('/')}?${query}`;
    },
    stop() {
      server.close();
      server.closeAllConnections();
    },
  };
}

/** Each file contains the object's content type, a line break, and its bytes. */
async function readObjects(folder: string): Promise<StoredObject[]> {
  await mkdir(folder, { recursive: true });
  return Promise.all(
    (await readdir(folder)).map(async name => {
      const content = await readFile(join(folder, name));
      // Only the first line break separates: after `image/png` it is at 9, and the bytes start at
      // 10. Later ones belong to the object.
      const end = content.indexOf('\n');
      return {
        key: decodeURIComponent(name),
        contentType: content.toString('utf8', 0, end),
        bytes: content.subarray(end + 1),
      };
    }),
  );
}
