import type { Socket } from 'node:net';
import { Client, type ClientConfig, DatabaseError, type QueryConfig, type QueryResult } from 'pg';
import { ConnectionLostError, isFull, isLostConnection } from './errors.ts';
import { addsRowsEachTime, isRead, OutcomeUnknownError } from './lost-answer.ts';

/** Statements go out on it without waiting for each other's answers, and are answered in their order. */
export interface Line {
  query(statement: string | QueryConfig, values?: unknown[]): Promise<QueryResult>;
}

export interface Timeouts {
  /** A read that has waited so long without a sign is sent once more, on a new connection. */
  doubtMs: number;
  /** How long the database may leave a statement, or a new connection, without a sign. */
  silenceMs: number;
}

/** All windows share the server's hundred. A page's reads are as fast on two as on five. */
const USUALLY_OPEN = 2;
const MOST_OPEN = 5;

/** A statement that takes longer holds up no others. On a poor line every one takes half of it. */
const SLOW_MS = 1000;

/** A new connection costs several round trips. Under five minutes, after which an unused database may sleep. */
const KEEP_MS = 4 * 60_000;
const KEEP_SPARE_MS = 10_000;

/** How long a window that was refused a further connection makes do with those it has. */
const REFUSED_MS = 3000;

/** The driver's own pool lends a connection to one statement at a time, and so opens five where two will do. */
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

  /** How many connections are open. */
  get size() {
    return this.#open.size;
  }

  /** Runs a statement that belongs to no transaction. */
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
   * A read that is stuck behind a slow one is sent on another connection too, and so is one whose line has fallen
   * silent or breaks, though only once: it may be a long report. The first answer counts.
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
          next.then(resolve, () => {}); // this one may still be answered
        })
        .finally(() => this.#giveBack(connection, 'read'))
        .then(resolve, error => (next ?? Promise.reject(error)).catch(reject));
    });
  }

  /** Lends a connection to one transaction, once others have their answers on it. */
  async take(): Promise<Line & { release(isBroken: boolean): void }> {
    const connection = await this.#borrow('transaction');
    const release = (isBroken: boolean) => {
      if (isBroken) this.#drop(connection);
      connection.isTaken = false;
      this.#giveBack(connection, 'transaction');
    };
    return { query: connection.query, release };
  }

  /** From now on a connection closes as soon as nobody uses it. What has begun is answered. */
  async end() {
    this.#isEnding = true;
    this.#dropIdle();
    while (this.#open.size) await this.#change.promise;
  }

  /**
   * A new connection is waited for as long as an answer. On a silent line the operating system gives up earlier, on a
   * name after some ten seconds and on an address after twenty: then it is asked again.
   */
  async #borrow(use: Use, { since = performance.now(), isLastTry = false } = {}): Promise<Connection> {
    const connection = this.#choose();
    if (!connection) {
      await this.#change.promise;
      return this.#borrow(use, { since });
    }
    clearTimeout(connection.closing);
    const isClaimed = use === 'transaction' || (use === 'change' && connection.reads > 0);
    connection.isTaken = isClaimed; // from now on `#choose` passes it by
    connection.users++;
    if (use === 'read') connection.reads++;
    try {
      await connection.opened;
    } catch (error) {
      const { silenceMs, doubtMs } = this.#timeouts;
      const isEarly = performance.now() - since < silenceMs - doubtMs;
      if (isEarly && (this.#open.size || connection.isSilent)) return this.#borrow(use, { since });
      // Two that were opened at once can be one too many, and both refused.
      if (isFull(error) && !isLastTry) return this.#borrow(use, { since, isLastTry: true });
      throw isLostConnection(error) ? new ConnectionLostError(error) : error;
    }
    if (!isClaimed) return connection;

    // Sent at once, it would be stuck behind a report that turns out to be slow, and can't be sent elsewhere.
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

  /** The least busy one, a new one where that is worth it, or none for now. */
  #choose() {
    const [best] = [...this.#open]
      .filter(({ isTaken, isSlow }) => !isTaken && !isSlow)
      .sort((a, b) => Number(b.isOpen) - Number(a.isOpen) || a.users - b.users);
    if (best && (!best.users || this.#open.size >= USUALLY_OPEN)) return best;
    if (this.#open.size >= (this.#refused ? 1 : MOST_OPEN)) return best;
    const fresh = this.#connect();
    return best?.isOpen ? best : fresh; // opening takes several round trips: that one is for the next
  }

  #connect() {
    const connection = new Connection(this.#options, this.#timeouts, {
      onLost: () => this.#drop(connection),
      onSlow: () => this.#tellWaiting(),
      onDead: () => this.#doubtAll(),
    });
    this.#open.add(connection);
    connection.opened.then(
      () => connection.users || this.#rest(connection),
      () => {
        this.#drop(connection);
        if (!connection.isSilent) this.#makeDoForNow();
      },
    );
    return connection;
  }

  /** Those who wait try again afterwards: the connections that are there may be dead, or busy with long reports. */
  #makeDoForNow() {
    clearTimeout(this.#refused);
    this.#refused = setTimeout(() => {
      this.#refused = undefined;
      this.#tellWaiting();
    }, REFUSED_MS).unref();
  }

  #giveBack(connection: Connection, use: Use) {
    if (use === 'read') connection.reads--;
    if (--connection.users === 0) this.#rest(connection);
    this.#tellWaiting();
  }

  /** Nobody uses it: it is kept for a while, a third one only shortly. */
  #rest(connection: Connection) {
    if (this.#isEnding) this.#drop(connection);
    if (!this.#open.has(connection)) return;
    const isSpare = this.#open.size > USUALLY_OPEN;
    const decide = () =>
      isSpare && this.#open.size <= USUALLY_OPEN ? this.#rest(connection) : this.#drop(connection);
    connection.closing = setTimeout(decide, isSpare ? KEEP_SPARE_MS : KEEP_MS);
  }

  #dropIdle() {
    for (const connection of this.#open) if (connection.isOpen && !connection.users) this.#drop(connection);
  }

  /** A router or a night's sleep takes them all at once: the idle ones go, and the others have to answer first. */
  #doubtAll() {
    this.#dropIdle();
    for (const connection of this.#open) connection.passByUntilAnswer();
    this.#tellWaiting();
  }

  #drop(connection: Connection) {
    if (!this.#open.delete(connection)) return;
    clearTimeout(connection.closing);
    connection.close();
    this.#tellWaiting();
  }

  #tellWaiting() {
    this.#change.resolve();
    this.#change = Promise.withResolvers();
  }
}

type Use = 'read' | 'change' | 'transaction';

interface Events {
  onLost(): void;
  /** A statement takes its time. */
  onSlow(): void;
  /** Nothing at all has come for a while, or the line broke under a statement. */
  onDead(): void;
}

interface Turn {
  /** Called once: a statement before this one turns out to be slow, or the line is silent or broken. */
  onStuck?: (isDead: boolean) => void;
}

class Connection implements Line {
  readonly #client: Client;
  readonly #timeouts: Timeouts;
  readonly #events: Events;
  readonly opened: Promise<void>;
  /** Those who wait for an answer, or have it for themselves. */
  users = 0;
  reads = 0;
  isTaken = false;
  closing: NodeJS.Timeout | undefined;
  isOpen = false;
  isSlow = false;
  isSilent = false;
  readonly #underWay: Turn[] = [];
  #slow: NodeJS.Timeout | undefined;

  constructor(options: ClientConfig, timeouts: Timeouts, events: Events) {
    this.#client = new Client(options);
    this.#timeouts = timeouts;
    this.#events = events;
    // Unheard, a connection that drops would end the process. The statements under way tell their callers.
    this.#client.on('error', error => {
      if (!this.users) console.warn('[db] an idle connection was lost:', error.message);
      events.onLost();
    });
    this.#client.on('end', events.onLost);
    const startedAt = performance.now();
    this.opened = this.#client.connect().then(
      () => {
        this.isOpen = true;
        this.#socket.on('timeout', () => this.#onSilence());
      },
      error => {
        const isRefused = error instanceof DatabaseError;
        this.isSilent = !isRefused && performance.now() - startedAt > timeouts.doubtMs;
        throw error;
      },
    );
  }

  /** With TLS, another one from the handshake on. */
  get #socket() {
    return this.#client.connection.stream as Socket;
  }

  readonly query = async (
    statement: string | QueryConfig,
    values?: unknown[],
    onStuck?: Turn['onStuck'],
  ): Promise<QueryResult> => {
    const turn = { onStuck };
    this.#underWay.push(turn);
    if (this.#underWay.length === 1) this.#awaitAnswer();
    try {
      return await this.#client.query(statement, values);
    } catch (error) {
      if (!isLostConnection(error)) throw error;
      this.#events.onLost();
      this.#events.onDead();
      sendElsewhere(turn, true);
      throw new ConnectionLostError(error);
    } finally {
      this.#underWay.splice(this.#underWay.indexOf(turn), 1);
      this.#awaitAnswer();
    }
  };

  /** The driver's own time-out fails the statement but keeps the connection, where the next would wait again. */
  #awaitAnswer() {
    clearTimeout(this.#slow);
    this.isSlow = false;
    this.isSilent = false;
    this.#socket.setTimeout(this.#underWay.length ? this.#timeouts.doubtMs : 0);
    if (this.#underWay.length) this.#slow = setTimeout(() => this.#passBy(), SLOW_MS);
  }

  passByUntilAnswer() {
    this.isSlow = this.#underWay.length > 0;
  }

  #passBy() {
    this.isSlow = true;
    this.#events.onSlow();
    for (const turn of this.#underWay.slice(1)) sendElsewhere(turn, false);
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
    for (const turn of this.#underWay) sendElsewhere(turn, true);
  }

  close() {
    this.#client.end().catch(() => {});
  }
}

function sendElsewhere(turn: Turn, isDead: boolean) {
  turn.onStuck?.(isDead);
  turn.onStuck = undefined;
}
