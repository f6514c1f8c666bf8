import type { Socket } from 'node:net';
import { Client, type ClientConfig, DatabaseError, type QueryConfig, type QueryResult } from 'pg';
import { ConnectionLostError, isFull, isLostConnection } from './errors.ts';
import { addsRowsEachTime, isRead, OutcomeUnknownError } from './lost-answer.ts';

/** Sends statements without waiting for the answers to earlier ones. They are answered in the same order. */
export interface Line {
  query(statement: string | QueryConfig, values?: unknown[]): Promise<QueryResult>;
}

export interface Timeouts {
  /** After this long without any data, waiting reads are also sent on another connection. */
  doubtMs: number;
  /** After this long without any data, the connection is closed. Opening one may take as long. */
  silenceMs: number;
}

/** The server allows about a hundred for all windows together. Two load a page as fast as five. */
const USUALLY_OPEN = 2;
const MOST_OPEN = 5;

/** If a statement takes longer, later ones don't wait behind it. On a slow line, each takes half a second. */
const SLOW_MS = 1000;

/** For idle connections. Small databases allow 20 to 35 for all windows, and whoever comes later is shut out. */
const KEEP_MS = 10_000;
/** For the last one, since opening it takes several round trips. An unused database may sleep after five minutes. */
const KEEP_LAST_MS = 4 * 60_000;

/**
 * Otherwise the server keeps the connections of a computer that lost its power for two hours, and has no room when it
 * comes back. A statement, since PgBouncer refuses logins with parameters that it doesn't know. There it holds for
 * PgBouncer's own connection, where it does no harm.
 */
const NOTICE_LOST_POWER =
  'set tcp_keepalives_idle = 60; set tcp_keepalives_interval = 10; set tcp_keepalives_count = 3';

/** How long no further connection is opened after the server has refused one. */
const REFUSED_MS = 3000;

/** The driver's own pool gives a connection to one statement at a time, and so opens five where two are enough. */
export class Pool {
  readonly #options: ClientConfig;
  readonly #timeouts: Timeouts;
  readonly #open = new Set<Connection>();
  #change = Promise.withResolvers<void>();
  #refused: NodeJS.Timeout | undefined;
  #isEnding = false;

  constructor(options: ClientConfig, timeouts: Timeouts) {
    this.#options = { ...options, pipeline: true, connectionTimeoutMillis: timeouts.silenceMs };
    this.#timeouts = timeouts;
  }

  get size() {
    return this.#open.size;
  }

  /** For statements outside of transactions. */
  async query(statement: string | QueryConfig, values?: unknown[]): Promise<QueryResult> {
    const text = typeof statement === 'string' ? statement : statement.text;
    if (isRead(text)) return this.#read(statement, values);
    const connection = await this.#borrow('change');
    return connection
      .query(statement, values)
      .catch(error => {
        const isLost = error instanceof ConnectionLostError;
        throw isLost && error.isUnanswered && addsRowsEachTime(text) ? new OutcomeUnknownError() : error;
      })
      .finally(() => this.#giveBack(connection, 'change'));
  }

  /**
   * Sends the read on another connection too if it waits behind a slow statement, or if its own connection is silent or
   * broken. A silent one may just be busy with a long report, so that is done only once. The first answer counts.
   */
  async #read(
    statement: string | QueryConfig,
    values?: unknown[],
    { isRepeated = false } = {},
  ): Promise<QueryResult> {
    const connection = await this.#borrow('read');
    return new Promise((resolve, reject) => {
      let next: Promise<QueryResult> | undefined;
      connection
        .query(statement, values, isDead => {
          if (isDead && isRepeated) return;
          next = this.#read(statement, values, { isRepeated: isDead || isRepeated });
          next.then(resolve, () => {}); // the first attempt may still be answered
        })
        .finally(() => this.#giveBack(connection, 'read'))
        .then(resolve, error => (next ?? Promise.reject(error)).catch(reject));
    });
  }

  /** Reserves a connection for one transaction, after the earlier statements on it are answered. */
  async take(): Promise<Line & { release(isBroken: boolean): void }> {
    const connection = await this.#borrow('transaction');
    const release = (isBroken: boolean) => {
      if (isBroken) this.#drop(connection);
      connection.isTaken = false;
      this.#giveBack(connection, 'transaction');
    };
    return { query: connection.query, release };
  }

  /** Closes each connection after its statements are answered. */
  async end() {
    this.#isEnding = true;
    this.#dropIdle();
    while (this.#open.size) await this.#change.promise;
  }

  /**
   * Keeps trying to connect for almost `silenceMs`. Without a network, the operating system gives up a single attempt
   * after ten to twenty seconds.
   */
  async #borrow(use: Use, { since = performance.now(), isLastTry = false } = {}): Promise<Connection> {
    const connection = this.#choose();
    if (!connection) {
      await this.#change.promise;
      return this.#borrow(use, { since });
    }
    clearTimeout(connection.closing);
    const isClaimed = use === 'transaction' || (use === 'change' && connection.reads > 0);
    connection.isTaken = isClaimed; // `#choose` skips it from now on
    connection.users++;
    if (use === 'read') connection.reads++;
    try {
      await connection.opened;
    } catch (error) {
      const { silenceMs, doubtMs } = this.#timeouts;
      const isEarly = performance.now() - since < silenceMs - doubtMs;
      if (isEarly && (this.#open.size || connection.isSilent)) return this.#borrow(use, { since });
      // Two connections that are opened at once can both be refused although there is room for one.
      if (isFull(error) && !isLastTry) return this.#borrow(use, { since, isLastTry: true });
      throw isLostConnection(error) ? new ConnectionLostError(error) : error;
    }
    if (!isClaimed) return connection;

    // Unlike a read, it can't be sent on another connection if a statement before it turns out to be slow.
    const isInTheWay = () => (use === 'change' ? connection.reads > 0 : connection.users > 1);
    while (isInTheWay() && !connection.isSlow && !this.#hasIdle()) await this.#change.promise;
    const isClear = !isInTheWay() && this.#open.has(connection); // it may have been lost meanwhile
    connection.isTaken = isClear && use === 'transaction';
    if (isClear) return connection;
    this.#giveBack(connection, use);
    return this.#borrow(use);
  }

  #hasIdle() {
    return [...this.#open].some(({ isOpen, users }) => isOpen && !users);
  }

  /** The least busy connection or a new one. Undefined if all are taken and no more may be opened. */
  #choose() {
    const [best] = [...this.#open]
      .filter(({ isTaken, isSlow }) => !isTaken && !isSlow)
      .sort((a, b) => Number(b.isOpen) - Number(a.isOpen) || a.users - b.users);
    if (best && (!best.users || this.#open.size >= USUALLY_OPEN)) return best;
    if (this.#open.size >= (this.#refused ? 1 : MOST_OPEN)) return best;
    const fresh = this.#connect();
    return best?.isOpen ? best : fresh; // the new one is for the next statement: opening takes several round trips
  }

  #connect() {
    const connection = new Connection(this.#options, this.#timeouts, {
      onLost: () => this.#drop(connection),
      onSlow: () => this.#wakeWaiting(),
      onDead: () => this.#doubtAll(),
    });
    this.#open.add(connection);
    connection.opened.then(
      () => connection.users || this.#closeLater(connection),
      () => {
        this.#drop(connection);
        if (!connection.isSilent) this.#pauseOpening();
      },
    );
    return connection;
  }

  /** Waiting statements try again afterwards, since the open connections may be dead or busy with long reports. */
  #pauseOpening() {
    clearTimeout(this.#refused);
    this.#refused = setTimeout(() => {
      this.#refused = undefined;
      this.#wakeWaiting();
    }, REFUSED_MS).unref();
  }

  #giveBack(connection: Connection, use: Use) {
    if (use === 'read') connection.reads--;
    if (--connection.users === 0) this.#closeLater(connection);
    this.#wakeWaiting();
  }

  #closeLater(connection: Connection) {
    if (this.#isEnding) this.#drop(connection);
    if (!this.#open.has(connection)) return;
    connection.closing = setTimeout(() => {
      if (this.#open.size > 1) this.#drop(connection);
      else connection.closing = setTimeout(() => this.#drop(connection), KEEP_LAST_MS);
    }, KEEP_MS);
  }

  #dropIdle() {
    for (const connection of this.#open) if (connection.isOpen && !connection.users) this.#drop(connection);
  }

  /**
   * If one connection is dead, the others probably are too: a router was restarted, or the computer slept. Closes the
   * idle ones, and uses the others only after they have answered.
   */
  #doubtAll() {
    this.#dropIdle();
    for (const connection of this.#open) connection.skipUntilAnswered();
    this.#wakeWaiting();
  }

  #drop(connection: Connection) {
    if (!this.#open.delete(connection)) return;
    clearTimeout(connection.closing);
    connection.close();
    this.#wakeWaiting();
  }

  #wakeWaiting() {
    this.#change.resolve();
    this.#change = Promise.withResolvers();
  }
}

type Use = 'read' | 'change' | 'transaction';

interface Events {
  onLost(): void;
  /** A statement takes longer than `SLOW_MS`. */
  onSlow(): void;
  /** A statement waits, and there was no data for `doubtMs` or the connection broke. */
  onDead(): void;
}

/** A statement that was sent and isn't answered yet. */
interface Sent {
  /** Called at most once, when the statement before it is slow, or the connection is silent or broken. */
  onStuck?: (isDead: boolean) => void;
}

class Connection implements Line {
  readonly #client: Client;
  readonly #timeouts: Timeouts;
  readonly #events: Events;
  readonly opened: Promise<void>;
  /** How many statements and transactions use the connection, or wait for it to open. */
  users = 0;
  reads = 0;
  isTaken = false;
  closing: NodeJS.Timeout | undefined;
  isOpen = false;
  isSlow = false;
  isSilent = false;
  readonly #underWay: Sent[] = [];
  #slow: NodeJS.Timeout | undefined;

  constructor(options: ClientConfig, timeouts: Timeouts, events: Events) {
    this.#client = new Client(options);
    this.#timeouts = timeouts;
    this.#events = events;
    // Without a listener, a lost connection would end the process. Callers learn of it from their statements.
    this.#client.on('error', error => {
      if (!this.users) console.warn('[db] an idle connection was lost:', error.message);
      events.onLost();
    });
    this.#client.on('end', events.onLost);
    const startedAt = performance.now();
    this.opened = this.#client.connect().then(
      () => {
        this.isOpen = true;
        this.#client.query(NOTICE_LOST_POWER).catch(() => {}); // the next statement doesn't wait for the answer
        this.#socket.on('timeout', () => this.#onSilence());
      },
      error => {
        const isRefused = error instanceof DatabaseError;
        this.isSilent = !isRefused && performance.now() - startedAt > timeouts.doubtMs;
        throw error;
      },
    );
  }

  /** Not stored, since the driver replaces the socket for TLS. */
  get #socket() {
    return this.#client.connection.stream as Socket;
  }

  readonly query = async (
    statement: string | QueryConfig,
    values?: unknown[],
    onStuck?: Sent['onStuck'],
  ): Promise<QueryResult> => {
    const sent = { onStuck };
    this.#underWay.push(sent);
    if (this.#underWay.length === 1) this.#awaitAnswer();
    try {
      return await this.#client.query(statement, values);
    } catch (error) {
      if (!isLostConnection(error)) throw error;
      this.#events.onLost();
      this.#events.onDead();
      sendElsewhere(sent, true);
      throw new ConnectionLostError(error);
    } finally {
      this.#underWay.splice(this.#underWay.indexOf(sent), 1);
      this.#awaitAnswer();
    }
  };

  /** The driver's own timeout isn't used: it keeps the dead connection, and the next statement would wait too. */
  #awaitAnswer() {
    clearTimeout(this.#slow);
    this.isSlow = false;
    this.isSilent = false;
    this.#socket.setTimeout(this.#underWay.length ? this.#timeouts.doubtMs : 0);
    if (this.#underWay.length) this.#slow = setTimeout(() => this.#onSlow(), SLOW_MS);
  }

  skipUntilAnswered() {
    this.isSlow = this.#underWay.length > 0;
  }

  #onSlow() {
    this.isSlow = true;
    this.#events.onSlow();
    for (const sent of this.#underWay.slice(1)) sendElsewhere(sent, false);
  }

  #onSilence() {
    const { doubtMs, silenceMs } = this.#timeouts;
    if (this.isSilent) {
      this.#socket.destroy(new Error('The database did not answer in time'));
      return;
    }
    this.isSilent = true;
    this.#socket.setTimeout(silenceMs - doubtMs);
    this.#events.onDead();
    for (const sent of this.#underWay) sendElsewhere(sent, true);
  }

  close() {
    this.#client.end().catch(() => {});
  }
}

function sendElsewhere(sent: Sent, isDead: boolean) {
  sent.onStuck?.(isDead);
  sent.onStuck = undefined;
}
