import { setTimeout as sleep } from 'node:timers/promises';
import { withPatience } from './patience.ts';

/** What a failed attempt says about the service. */
export interface FailureFlags {
  /** The next message would fail as well. */
  isOutage?: boolean;
  /** The service certainly didn't accept the message, but may do so later. */
  isUntaken?: boolean;
  /** The service asked for another attempt later. */
  isBusy?: boolean;
  isTimeout?: boolean;
}

/** Messages about one event. */
export interface Round {
  startedAt: number;
  /** False if the event was undone meanwhile, so that its other messages must not be sent. */
  holds: () => Promise<boolean>;
}

/** The access to a service. Its `key` changes with the server or the login. */
interface Account {
  key: string;
}

/**
 * How long to wait after each message in a row that wasn't accepted. Another desk may be using the account's only
 * connection. If no message is accepted for half a minute, the service is out of order.
 */
const PAUSES_MS = [500, 1000, 2000, 4000, 4000, 4000, 4000, 4000, 4000];

/** The message wasn't sent, because its event was undone. */
export class CalledOffError extends Error {}

class PostponedError extends Error {}

/**
 * Sends this computer's messages to one service one at a time, since services refuse parallel ones or take them for
 * spam. Rounds take turns, and single messages go first. A message that wasn't accepted is tried again.
 */
export class Outbox {
  #isTaken = false;
  readonly #singles: (() => void)[] = [];
  /** The waiting messages of each round. The first round has the next turn. */
  readonly #rounds = new Map<object, (() => void)[]>();
  #untaken = 0;
  #timeouts = 0;
  #outage?: { key: string; message: string; metAt: number };

  /** Calls `findAccount` when the message's turn has come, since the settings can change while it waits. */
  async carry<A extends Account, T>(
    findAccount: () => Promise<A>,
    send: (account: A) => Promise<T>,
    round?: Round,
  ): Promise<T> {
    const itself = {};
    for (let refusals = 0; ; refusals++) {
      // A single message that is tried again takes turns with the rounds: they would otherwise wait for its pauses.
      const hasTurn = await this.#takeTurn(round ?? (refusals ? itself : undefined));
      try {
        return await this.#attempt(findAccount, send, round);
      } catch (error) {
        if (!(error instanceof PostponedError)) throw error;
        if (refusals === PAUSES_MS.length) throw error.cause;
      } finally {
        if (hasTurn) this.#passOn();
      }
    }
  }

  /** False if a single message has waited too long for its turn. It is sent at once, since a person waits for it. */
  async #takeTurn(round?: object) {
    if (!this.#isTaken) {
      this.#isTaken = true;
      return true;
    }
    const { promise: turn, resolve: go } = Promise.withResolvers<void>();
    if (round) {
      this.#rounds.set(round, [...(this.#rounds.get(round) ?? []), go]);
      await turn;
      return true;
    }
    this.#singles.push(go);
    await withPatience(turn);
    const place = this.#singles.indexOf(go);
    if (place >= 0) this.#singles.splice(place, 1);
    return place < 0;
  }

  #passOn() {
    const next = this.#singles.shift() ?? this.#nextOfRounds();
    if (next) next();
    else this.#isTaken = false;
  }

  #nextOfRounds() {
    for (const [round, [next, ...others]] of this.#rounds) {
      this.#rounds.delete(round);
      if (others.length) this.#rounds.set(round, others);
      return next;
    }
  }

  async #attempt<A extends Account, T>(
    findAccount: () => Promise<A>,
    send: (account: A) => Promise<T>,
    round?: Round,
  ) {
    const [account, holds] = await Promise.all([findAccount(), round?.holds()]);
    if (holds === false) throw new CalledOffError('No longer so');
    const met = this.#outage;
    // Rounds that began before the outage fail at once, without trying each message. Later rounds try again.
    if (met && round && met.key === account.key && round.startedAt < met.metAt) throw new Error(met.message);
    try {
      const report = await send(account);
      this.#untaken = this.#timeouts = 0;
      this.#outage = undefined;
      return report;
    } catch (error) {
      const pauseMs = this.#learnFrom(error as Error & FailureFlags, account.key);
      // A person waits for a single message: if there is no connection, it fails at once.
      if (!pauseMs || !(round || (error as FailureFlags).isBusy)) throw error;
      await sleep(pauseMs);
      throw new PostponedError('', { cause: error });
    }
  }

  /** Returns how long to wait before the next attempt; undefined if that would be useless. */
  #learnFrom({ message, isOutage, isUntaken, isTimeout }: Error & FailureFlags, key: string) {
    this.#timeouts = isTimeout ? this.#timeouts + 1 : 0;
    const pauseMs = isUntaken ? PAUSES_MS[this.#untaken++] : undefined;
    if (!isOutage && this.#timeouts < 2 && (pauseMs || !isUntaken)) return pauseMs;
    this.#outage = { key, message, metAt: performance.now() };
    this.#untaken = this.#timeouts = 0;
  }
}
