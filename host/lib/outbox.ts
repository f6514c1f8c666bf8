import { setTimeout as sleep } from 'node:timers/promises';
import { withPatience } from './patience.ts';

/** What a failure says about the service behind it. */
export interface Outlook {
  /** The next message would fare no better. */
  isOutage?: boolean;
  /** The service surely didn't take this message, and may in a while. */
  isUntaken?: boolean;
  /** It didn't take it, and asked to be tried again. */
  isBusy?: boolean;
  /** It may have taken this message: only its answer is missing. */
  isUnanswered?: boolean;
  /** It let the time run out. */
  isSilence?: boolean;
}

/** Messages about one event. */
export interface Round {
  startedAt: number;
  /** Whether what they tell is still so. */
  holds: () => Promise<boolean>;
}

/** With what a service is reached; another `key` may lead to another one. */
interface Account {
  key: string;
}

/**
 * After each message in a row that wasn't taken. A service that takes none for half a minute is out of order; for less
 * it may be another desk that has its only connection.
 */
const PAUSES_MS = [500, 1000, 2000, 4000, 4000, 4000, 4000, 4000, 4000];

/** Of a message that was never sent, for what it tells is no longer so. */
export class CalledOffError extends Error {}

class PostponedError extends Error {}

/**
 * The way of all this host's messages to one service. They go one at a time: more some services refuse, and others take
 * for spam. Rounds take turns, and single messages go before them. What wasn't taken comes again.
 */
export class Outbox {
  #isTaken = false;
  readonly #singles: (() => void)[] = [];
  /** In the order of their next turns. */
  readonly #rounds = new Map<object, (() => void)[]>();
  #untaken = 0;
  #silences = 0;
  #outage?: { key: string; message: string; metAt: number };

  /** `findAccount` is asked when the message's turn has come: settings change while it waits. */
  async carry<A extends Account, T>(
    findAccount: () => Promise<A>,
    send: (account: A) => Promise<T>,
    round?: Round,
  ): Promise<T> {
    const itself = {};
    for (let refusals = 0; ; refusals++) {
      // A single message that was refused takes turns too, or the rounds would sit through all its pauses.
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

  /** False for a single message that goes past the queue: somebody waits for it, and the service keeps silent. */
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
    // The rounds that were under way when it was met fail at once, instead of waiting as long; later ones try anew.
    if (met && round && met.key === account.key && round.startedAt < met.metAt) throw new Error(met.message);
    try {
      const report = await send(account);
      this.#untaken = this.#silences = 0;
      this.#outage = undefined;
      return report;
    } catch (error) {
      const pauseMs = this.#learnFrom(error as Error & Outlook, account.key);
      // Who waits for a single message should hear of a dead line at once.
      if (!pauseMs || !(round || (error as Outlook).isBusy)) throw error;
      await sleep(pauseMs);
      throw new PostponedError('', { cause: error });
    }
  }

  /** Answers how long the service is to be left alone, if it may take the message then. */
  #learnFrom({ message, isOutage, isUntaken, isSilence }: Error & Outlook, key: string) {
    this.#silences = isSilence ? this.#silences + 1 : 0;
    const pauseMs = isUntaken ? PAUSES_MS[this.#untaken++] : undefined;
    if (!isOutage && this.#silences < 2 && (pauseMs || !isUntaken)) return pauseMs;
    this.#outage = { key, message, metAt: performance.now() };
    this.#untaken = this.#silences = 0;
  }
}
