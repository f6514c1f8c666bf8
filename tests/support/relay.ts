import { connect, createServer, type Socket } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { listen } from '../../local/stand-ins/listen.ts';

interface Trap {
  /** Breaks the connection at the next message to the database that matches this. */
  at: RegExp;
  /** `answer`: only the answer is lost. `message`: the database gets nothing, and its side stays connected. */
  loses: 'answer' | 'message';
  /** The database can't be reached afterwards. */
  forGood?: boolean;
}

/** Connects hosts to the database, so that a test can slow down, interrupt or break the connection. */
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

  /** Breaks all connections, and refuses new ones. */
  function cut() {
    state = 'cut';
    for (const socket of sockets) socket.resetAndDestroy();
  }

  function join(from: Socket, to: Socket, intercept?: (message: Buffer) => boolean) {
    sockets.add(from);
    let underWay = Promise.resolve();
    /** All connections share the line's speed. Messages of one connection arrive in order. */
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
    /** 0: no delay. */
    delay(roundTripMs: number) {
      oneWayMs = roundTripMs / 2;
    },
    /** Infinity: no limit. */
    throttle(megabitsPerSecond: number) {
      bytesPerMs = megabitsPerSecond * 125;
    },
    /** The number of bytes sent so far, in both directions. */
    carried: () => carried,
    /** Nothing arrives any more, but the connections stay open. */
    pause() {
      state = 'paused';
      for (const socket of sockets) socket.pause();
    },
    /** Like `pause`, but only for existing connections, as if a router had dropped them. */
    forget() {
      for (const socket of sockets) socket.pause();
    },
    /** Existing connections break when something is sent, as after the computer has slept. New ones work. */
    expire() {
      for (const socket of sockets)
        socket.removeAllListeners('data').once('data', () => socket.resetAndDestroy());
    },
    cut,
    /** Breaks one connection at a certain statement. */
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
