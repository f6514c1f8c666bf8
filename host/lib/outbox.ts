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
  /** There was a connection, but no answer. */
  isTimeout?: boolean;
}

/** Messages about one event. */
export interface Round {
  /** The desk waits for its end, so it goes before the others. */
  isAwaited?: boolean;
  /** False if the event was undone meanwhile, so that its other messages must not be sent. */
  holds: () => Promise<boolean>;
}

type Turn = PromiseWithResolvers<void>;

/** After so many failures in a row. Another desk may be using the account's only connection. */
const pauseAfter = (untaken: number) => Math.min(250 * 2 ** untaken, 4000);

/** A service that still can't be reached after this time is out of order. A router needs that long to reconnect. */
const MOST_AWAY_MS = 25_000;

/** Attempts in five minutes. Many services take only 20 or 30 messages a minute, and refuse the others for now. */
const MOST_UNTAKEN = 76;

/** A person waits for a single message, so it is given up earlier, but not before such a minute is over. */
const SINGLE_MS = 60_000;

/** The message wasn't sent, because its event was undone. */
export class CalledOffError extends Error {}

class PostponedError extends Error {}

/**
 * Sends this computer's messages to one service one at a time, since services refuse parallel ones or take them for
 * spam. Rounds take turns, and single messages go first. A message that wasn't accepted is tried again.
 */
export class Outbox {
  #isTaken = false;
  readonly #singles: Turn[] = [];
  /** The waiting messages of each round. The round that had the last turn stands last. */
  readonly #rounds = new Map<Round, Turn[]>();
  /* How many attempts in a row failed in this way. */
  #untaken = 0;
  #timeouts = 0;
  /** For how long messages of rounds have been tried in a row without reaching the service. */
  #awayMs = 0;

  /** Calls `findAccount` when the message's turn has come, since the settings can change while it waits. */
  async carry<A, T>(
    findAccount: () => Promise<A>,
    send: (account: A) => Promise<T>,
    round?: Round,
  ): Promise<T> {
    const startedAt = performance.now();
    for (let refusals = 1; ; refusals++) {
      const hasTurn = await this.#takeTurn(round);
      try {
        return await this.#attempt(findAccount, send, round);
      } catch (error) {
        if (!(error instanceof PostponedError)) throw error;
        if (round ? refusals > MOST_UNTAKEN : performance.now() - startedAt > SINGLE_MS) throw error.cause;
      } finally {
        if (hasTurn) this.#passOn();
      }
    }
  }

  /** False if a single message has waited too long for its turn. It is sent at once, since a person waits for it. */
  async #takeTurn(round?: Round) {
    if (!this.#isTaken) {
      this.#isTaken = true;
      return true;
    }
    const turn: Turn = Promise.withResolvers();
    if (round) {
      this.#rounds.set(round, [...(this.#rounds.get(round) ?? []), turn]);
      await turn.promise;
      return true;
    }
    this.#singles.push(turn);
    await withPatience(turn.promise);
    const place = this.#singles.indexOf(turn);
    if (place >= 0) this.#singles.splice(place, 1);
    return place < 0;
  }

  #passOn() {
    const next = this.#singles.shift() ?? this.#nextOfRounds();
    if (next) next.resolve();
    else this.#isTaken = false;
  }

  #nextOfRounds() {
    const rounds = [...this.#rounds.keys()];
    const round = rounds.find(({ isAwaited }) => isAwaited) ?? rounds[0];
    if (!round) return;
    const [next, ...others] = this.#rounds.get(round) ?? [];
    this.#rounds.delete(round);
    if (others.length) this.#rounds.set(round, others);
    return next;
  }

  async #attempt<A, T>(findAccount: () => Promise<A>, send: (account: A) => Promise<T>, round?: Round) {
    const [account, holds] = await Promise.all([findAccount(), round?.holds()]);
    if (round && !holds) {
      const error = new CalledOffError('No longer so');
      this.#giveUp(round, error);
      throw error;
    }
    const startedAt = performance.now();
    try {
      const report = await send(account);
      this.#untaken = this.#timeouts = this.#awayMs = 0;
      return report;
    } catch (failure) {
      const error = failure as Error & FailureFlags;
      const pauseMs = this.#learnFrom(error);
      // A person waits for a single message: if there is no connection, it fails at once.
      if (!pauseMs || !(round || error.isBusy)) throw error;
      if (!error.isBusy) this.#awayMs += performance.now() - startedAt + pauseMs;
      await sleep(pauseMs);
      throw new PostponedError('', { cause: error });
    }
  }

  /** Returns how long to wait before the next attempt; undefined if that would be useless. */
  #learnFrom(error: Error & FailureFlags) {
    const { isOutage, isUntaken, isBusy, isTimeout } = error;
    this.#timeouts = isTimeout ? this.#timeouts + 1 : 0;
    if (!isUntaken || isBusy) this.#awayMs = 0;
    if (isUntaken) this.#untaken++;
    const isOver = this.#timeouts > 1 || this.#awayMs > MOST_AWAY_MS || this.#untaken > MOST_UNTAKEN;
    if (!isOutage && !isOver) return isUntaken ? pauseAfter(this.#untaken) : undefined;
    this.#untaken = this.#timeouts = this.#awayMs = 0;
    // Without trying each message. Later rounds try again.
    for (const round of this.#rounds.keys()) this.#giveUp(round, error);
  }

  /** Fails the round's waiting messages. */
  #giveUp(round: Round, error: Error) {
    for (const turn of this.#rounds.get(round) ?? []) turn.reject(error);
    this.#rounds.delete(round);
  }
}
