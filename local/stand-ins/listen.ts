import { once } from 'node:events';
import { createServer, Server as HttpServer, type IncomingMessage } from 'node:http';
import type { AddressInfo, Server } from 'node:net';

/** Returns the port. */
export async function listen(server: Server) {
  // Otherwise a busy machine sometimes drops an idle connection just when the next request arrives.
  if (server instanceof HttpServer) server.keepAliveTimeout = 0;
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return (server.address() as AddressInfo).port;
}

export interface Reply {
  status?: number;
  /** Sent as JSON, except for a text. */
  body?: unknown;
  /** The `Date` header; this machine's time if missing. */
  date?: Date;
}

/** Replies with 400 if `answer` rejects. */
export async function serveJson(answer: (request: IncomingMessage) => Promise<Reply>) {
  const server = createServer(async (request, response) => {
    const reply: Reply = await answer(request).catch(() => ({ status: 400 }));
    const { status = 200, body, date = new Date() } = reply;
    response.writeHead(status, { 'Content-Type': 'application/json', Date: date.toUTCString() });
    response.end(typeof body === 'string' ? body : JSON.stringify(body));
  });
  return {
    url: `http://127.0.0.1:${await listen(server)}`,
    stop() {
      server.close();
      server.closeAllConnections();
    },
  };
}
