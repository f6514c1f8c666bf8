import { connect, createServer, type Socket } from 'node:net';
import { listen } from '../../local/stand-ins/listen.ts';

/** Stands between the hosts and the database, so that a test can make the line hang or break. */
export async function startRelay(port: number) {
  const sockets = new Set<Socket>();
  let state: 'open' | 'paused' | 'cut' = 'open';

  const server = createServer(client => {
    if (state === 'cut') return void client.resetAndDestroy();
    const upstream = connect(port, '127.0.0.1');
    join(client, upstream);
    join(upstream, client);
  });

  function join(from: Socket, to: Socket) {
    sockets.add(from);
    from.pipe(to);
    if (state === 'paused') from.pause();
    from.on('error', () => {});
    from.on('close', () => {
      sockets.delete(from);
      to.destroy();
    });
  }

  return {
    port: await listen(server),
    /** Nothing gets through any more, and nobody is told. */
    pause() {
      state = 'paused';
      for (const socket of sockets) socket.pause();
    },
    /** Every connection breaks, and new ones are refused. */
    cut() {
      state = 'cut';
      for (const socket of sockets) socket.resetAndDestroy();
    },
    resume() {
      state = 'open';
      for (const socket of sockets) socket.resume();
    },
    stop() {
      server.close();
      for (const socket of sockets) socket.destroy();
    },
  };
}
