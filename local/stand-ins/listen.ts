import { once } from 'node:events';
import { createServer, Server as HttpServer, type IncomingMessage } from 'node:http';
import type { AddressInfo, Server } from 'node:net';

/** Puts a server on a free port of the loopback address. */
export async function listen(server: Server) {
  // On a busy machine an idle connection would be dropped just as the next request arrives on it.
  if (server instanceof HttpServer) server.keepAliveTimeout = 0;
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return (server.address() as AddressInfo).port;
}

export interface Reply {
  status?: number;
  /** Sent as JSON; a text is sent as it stands. */
  body?: unknown;
  /** When it was sent, by the service's clock; without it, by this machine's. */
  date?: Date;
}

/** A web service on the loopback address. A request that cannot be read is answered with 400. */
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
