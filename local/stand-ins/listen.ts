import { once } from 'node:events';
import { Server as HttpServer } from 'node:http';
import type { AddressInfo, Server } from 'node:net';

/** Puts a server on a free port of the loopback address. */
export async function listen(server: Server) {
  // On a busy machine an idle connection would be dropped just as the next request arrives on it.
  if (server instanceof HttpServer) server.keepAliveTimeout = 0;
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return (server.address() as AddressInfo).port;
}
