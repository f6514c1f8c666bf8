import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import type { RequestListener, Server } from 'node:http';
import { addLine, readText } from './files.ts';

// An import would also load the module's WebSocket client, which delays the start by 40 ms.
const { createServer } = process.getBuiltinModule('node:http');

/** Outgoing connections get higher numbers, and Windows sets other blocks of those aside at each start. */
const NEW_PORTS = [20_000, 32_000] as const;
const BLANK_PAGE = '/blank';
const NO_ICON = '<link rel="icon" href="data:,">'; // otherwise the browser requests one

export type Port = Awaited<ReturnType<typeof openPort>>;

/**
 * Opens the port before the application is loaded, so that the browser can start with a page of it. The number is kept
 * in `file`, because the page would lose its local storage at another address. If another program uses the port, a
 * second one is added to the file, and the first is used again once it is free.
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
  const kept = readText(file).split('\n').map(Number).filter(Boolean);
  const drawn = Array.from({ length: 20 }, () => randomInt(...NEW_PORTS));
  let refusal: unknown;
  for (const port of [...kept, ...drawn]) {
    try {
      await once(http.listen(port, '127.0.0.1'), 'listening');
    } catch (error) {
      refusal = error;
      continue;
    }
    if (!kept.includes(port)) keep(port, file);
    return port;
  }
  throw refusal;
}

function keep(port: number, file: string) {
  try {
    addLine(file, String(port)); // the file may have numbers that couldn't be read
  } catch (error) {
    console.warn('[server] the port will not be kept:', (error as Error).message);
  }
}
