import { randomBytes, timingSafeEqual } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join, normalize, sep } from 'node:path';
import { type WebSocket, WebSocketServer } from 'ws';
import { clockCorrection } from '../common/clock.ts';
import type { Events } from './bridge.ts';
import { listSeparator } from './desktop/system.ts';
import { serializeError } from './lib/errors.ts';
import { answer } from './lib/registry.ts';
import { refusalOf } from './lib/request-shape.ts';
import { takesRecord } from './packing.ts';
import type { Port } from './port.ts';
import { screenSettings } from './settings.ts';
import { pack, unpack } from './wire.ts';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.json': 'application/json',
};

interface ServerOptions {
  /** The folder of the built screens. */
  screens: string;
  /** Calls are only answered after this. The page is served before. */
  booted: Promise<void>;
  /** Of the development server, if that serves the screens. */
  developmentOrigin?: string;
}

export interface Server {
  origin: string;
  pageUrl: string;
  /** The secret with which the window connects, valid until the host ends. */
  windowKey: string;
  /** The page's address for any browser, with a secret that works once. */
  createOneTimeUrl(): string;
  push<E extends keyof Events>(event: E, payload: Events[E]): void;
  /** Resolves when everything that the windows had sent has arrived. */
  close(): Promise<void>;
}

/**
 * Every program and web page on this computer can reach the port, so only a page of our own origin that knows the
 * secret can connect.
 */
export function startServer(port: Port, { screens, booted, developmentOrigin }: ServerOptions): Server {
  const { http, origin } = port;
  const { host } = new URL(origin);
  const windowKey = process.env.MORVELO_WINDOW_KEY || randomBytes(32).toString('base64url');
  let oneTimeKey: string | null = null;
  const windows = new Set<WebSocket>();

  const separator = listSeparator(); // not awaited yet, because on Windows it starts another program
  port.serve((request, response) => {
    if (request.headers.host !== host) return void response.writeHead(421).end();
    serveFile(screens, separator, request, response).catch(() => response.writeHead(500).end());
  });
  const sockets = new WebSocketServer({
    noServer: true,
    maxPayload: 64 * 1024 * 1024,
    handleProtocols: () => 'morvelo',
  });

  http.on('upgrade', (request, socket, head) => {
    socket.on('error', () => socket.destroy()); // without a listener, a connection reset would end the host
    const key = request.headers['sec-websocket-protocol']?.split(',')[1]?.trim() ?? '';
    const ours =
      request.headers.host === host && [origin, developmentOrigin].includes(request.headers.origin);
    const once = oneTimeKey !== null && same(key, oneTimeKey);
    if (!ours || !(once || same(key, windowKey))) return void socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
    sockets.handleUpgrade(request, socket, head, channel => {
      windows.add(channel);
      channel.on('close', () => windows.delete(channel));
      channel.on('error', () => channel.terminate());
      channel.on('message', (data: Buffer, isBinary) => {
        // Our page sends only valid requests, so any other sender is disconnected.
        booted
          .then(() => receive(channel, isBinary ? data : data.toString()))
          .catch(() => channel.terminate());
      });
      if (!once) return;
      oneTimeKey = null;
      channel.send(pack({ event: 'key', payload: windowKey })); // for when the page is reloaded
    });
  });

  const pageUrl = developmentOrigin ? `${developmentOrigin}/?bridge=${port.number}` : `${origin}/`;

  return {
    origin,
    pageUrl,
    windowKey,
    createOneTimeUrl() {
      oneTimeKey = randomBytes(32).toString('base64url');
      const url = new URL(pageUrl);
      url.searchParams.set('key', oneTimeKey);
      return url.href;
    },
    push(event, payload) {
      const message = pack({ event, payload });
      for (const channel of windows) channel.send(message);
    },
    async close() {
      http.close();
      await Promise.all(
        [...windows].map(channel => {
          channel.close();
          return new Promise(resolve => channel.on('close', resolve));
        }),
      );
    },
  };
}

interface Request {
  id: number;
  name: string;
  value?: unknown;
}

async function receive(channel: WebSocket, message: string | Uint8Array) {
  const { id, name, value } = unpack(message) as Request;
  const refusal = refusalOf(name, value, takesRecord(name));
  const reply = refusal ? serializeError(refusal) : await answer(name, value);
  const send = (reply: unknown) => channel.send(pack({ id, reply, clockCorrection: clockCorrection() }));
  try {
    send(reply);
  } catch (error) {
    send(serializeError(error)); // the handler returned something that can't be sent
  }
}

async function serveFile(
  folder: string,
  separator: Promise<string>,
  request: IncomingMessage,
  response: ServerResponse,
) {
  const path = normalize(decodeURIComponent(new URL(request.url ?? '/', 'http://localhost').pathname));
  const file = join(folder, path === sep ? 'index.html' : path);
  const type = TYPES[extname(file)];
  const content = type ? await readFile(file).catch(() => null) : null;
  if (!content) return void response.writeHead(404).end();

  const isPage = file.endsWith('.html');
  response.writeHead(200, {
    'Content-Type': type,
    'X-Content-Type-Options': 'nosniff',
    // Built files have a hash in their names, the page doesn't.
    'Cache-Control': path.startsWith(`${sep}assets`) ? 'max-age=31536000, immutable' : 'no-cache',
    ...(isPage && { 'Content-Security-Policy': contentSecurityPolicy(request.headers.host ?? '') }),
  });
  response.end(isPage ? withSettings(content.toString(), await separator) : content);
}

function contentSecurityPolicy(host: string) {
  const files = new URL(screenSettings().R2_PUBLIC_URL).origin;
  return [
    "default-src 'self'",
    `connect-src 'self' ws://${host}`,
    `img-src 'self' data: blob: https: ${files}`, // a proof of payment can be on any server
    "font-src 'self' data:", // the build inlines the smallest fonts
    "style-src 'self' 'unsafe-inline'",
    "frame-ancestors 'none'",
    "base-uri 'none'",
    "form-action 'none'",
  ].join('; ');
}

function withSettings(page: string, separator: string) {
  const settings = JSON.stringify(screenSettings(separator))
    .replaceAll('&', '&amp;')
    .replaceAll('"', '&quot;');
  return page.replace('</head>', () => `<meta name="morvelo-settings" content="${settings}"></head>`);
}

function same(a: string, b: string) {
  const [left, right] = [Buffer.from(a), Buffer.from(b)];
  return left.length === right.length && timingSafeEqual(left, right);
}
