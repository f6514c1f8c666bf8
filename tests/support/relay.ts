import { connect, createServer, type Socket } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { listen } from '../../local/stand-ins/listen.ts';

interface Trap {
  /** The next message to the database that holds this. */
  at: RegExp;
  /** The message arrives and the line breaks; or it is lost, and only the host learns that the line has broken. */
  loses: 'answer' | 'message';
  /** The database stays out of reach afterwards. */
  forGood?: boolean;
}

/** Stands between the hosts and the database, so that a test can make the line slow, hang or break. */
export async function startRelay(port: number) {
  const sockets = new Set<Socket>();
  let state: 'open' | 'paused' | 'cut' = 'open';
  let oneWayMs = 0;
  let bytesPerMs = Number.POSITIVE_INFINITY;
  let busyUntil = 0;
  let carried = 0;
  let trap: Trap | undefined;

  const server = createServer({ noDelay: true }, client => {
    if (state === 'cut') return void client.resetAndDestroy();
    const upstream = connect({ port, host: '127.0.0.1', noDelay: true });
    join(client, upstream, message => spring(message, client, upstream));
    join(upstream, client);
  });

  function spring(message: Buffer, client: Socket, upstream: Socket) {
    if (!trap?.at.test(message.toString('latin1'))) return false;
    const { loses, forGood } = trap;
    trap = undefined;
    const breakLine = () => (forGood ? cut() : client.resetAndDestroy());
    upstream.removeAllListeners('data');
    if (loses === 'answer') upstream.once('data', breakLine).write(message);
    else {
      client.removeAllListeners('close');
      sockets.delete(client);
      breakLine();
    }
    return true;
  }

  /** Every connection breaks, and new ones are refused. */
  function cut() {
    state = 'cut';
    for (const socket of sockets) socket.resetAndDestroy();
  }

  function join(from: Socket, to: Socket, intercept?: (message: Buffer) => boolean) {
    sockets.add(from);
    let underWay = Promise.resolve();
    /** Everything takes its own time on the line, which all connections share, and nothing overtakes. */
    function send(arrive: () => void, bytes = 0) {
      carried += bytes;
      const now = performance.now();
      busyUntil = Math.max(now, busyUntil) + bytes / bytesPerMs;
      const ms = busyUntil - now + oneWayMs;
      const travelled = ms ? sleep(ms) : undefined;
      underWay = underWay.then(() => travelled).then(arrive);
    }
    from.on('data', (data: Buffer) => intercept?.(data) || send(() => to.write(data), data.length));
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
    /** As a centre's line to the internet; Infinity: as this machine's own. */
    throttle(megabitsPerSecond: number) {
      bytesPerMs = megabitsPerSecond * 125;
    },
    /** How many bytes have crossed the line so far, both ways. */
    carried: () => carried,
    /** Nothing gets through any more, and nobody is told. */
    pause() {
      state = 'paused';
      for (const socket of sockets) socket.pause();
    },
    /** A router has forgotten the connections that are there: they fall silent for good. New ones work. */
    forget() {
      for (const socket of sockets) socket.pause();
    },
    /** After a night's sleep: each of them breaks once something is sent on it. New ones work. */
    expire() {
      for (const socket of sockets)
        socket.removeAllListeners('data').once('data', () => socket.resetAndDestroy());
    },
    cut,
    /** One connection breaks at a certain statement. */
    breakAt(next: Trap) {
      trap = next;
      return { wasSprung: () => trap !== next };
    },
    resume() {
      state = 'open';
      trap = undefined;
      for (const socket of sockets) socket.resume();
    },
    stop() {
      server.close();
      for (const socket of sockets) socket.destroy();
    },
  };
}
