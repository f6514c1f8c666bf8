import { connect, createServer, type Socket } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { listen } from '../../local/stand-ins/listen.ts';

/** Stands between the hosts and the database, so that a test can make the line slow, hang or break. */
export async function startRelay(port: number) {
  const sockets = new Set<Socket>();
  let state: 'open' | 'paused' | 'cut' = 'open';
  let oneWayMs = 0;

  const server = createServer({ noDelay: true }, client => {
    if (state === 'cut') return void client.resetAndDestroy();
    const upstream = connect({ port, host: '127.0.0.1', noDelay: true });
    join(client, upstream);
    join(upstream, client);
  });

  function join(from: Socket, to: Socket) {
    sockets.add(from);
    let underWay = Promise.resolve();
    /** Everything takes its own time on the line, and nothing overtakes. */
    function send(arrive: () => void) {
      const travelled = oneWayMs ? sleep(oneWayMs) : undefined;
      underWay = underWay.then(() => travelled).then(arrive);
    }
    from.on('data', data => send(() => to.write(data)));
    if (state === 'paused') from.pause();
    from.on('error', () => {});
    from.on('close', () => {
      sockets.delete(from);
      send(() => to.destroySoon());
    });
  }

  return {
    port: await listen(server),
    /** As far away as a real centre's database is; 0: next door again. */
    delay(roundTripMs: number) {
      oneWayMs = roundTripMs / 2;
    },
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
