import { readFile, writeFile } from 'node:fs/promises';
import type { RequestListener, Server } from 'node:http';
import type { AddressInfo } from 'node:net';

// An import would also load the module's WebSocket client, for which the browser's start would wait 40 ms.
const { createServer } = process.getBuiltinModule('node:http');

const BLANK_PAGE = '/blank';
const NO_ICON = '<link rel="icon" href="data:,">'; // or the browser asks for one

export type Port = Awaited<ReturnType<typeof openPort>>;

/**
 * The loopback port of this installation, open before the application is loaded, so that the browser can start on
 * it. `file` remembers its number: a page at another address would have lost its local storage.
 */
export async function openPort(file: string) {
  const application = Promise.withResolvers<RequestListener>();
  const http = createServer(async (request, response) => {
    if (request.url === BLANK_PAGE) response.writeHead(200, { 'Content-Type': 'text/html' }).end(NO_ICON);
    else (await application.promise)(request, response);
  });
  const number = await listen(http, file);
  const origin = `http://127.0.0.1:${number}`;
  return { http, number, origin, blankPage: origin + BLANK_PAGE, serve: application.resolve };
}

async function listen(http: Server, file: string) {
  const kept = Number(await readFile(file, 'utf8').catch(() => 0));
  const attempt = (port: number) =>
    new Promise<number>((resolve, reject) => {
      http.once('error', reject);
      http.listen(port, '127.0.0.1', () => resolve((http.address() as AddressInfo).port));
    });
  const port = await attempt(kept).catch(() => attempt(0));
  if (port !== kept) {
    await writeFile(file, String(port)).catch(error =>
      console.warn('[server] the port will not be kept:', error.message),
    );
  }
  return port;
}
