import { setTimeout as sleep } from 'node:timers/promises';

/** What a failure says about the service behind it. */
export interface Outlook {
  /** The next message would fare no better. */
  isOutage?: boolean;
  /** The service surely didn't take this message, and may in a while. */
  isUntaken?: boolean;
  /** It may have taken this message: only its answer is missing. */
  isUnanswered?: boolean;
  /** It let the time run out. */
  isSilence?: boolean;
}

/**
 * After each message in a row that wasn't taken. A service that takes none for half a minute is out of order; for less
 * it may be another desk's round that has its only connection.
 */
const PAUSES_MS = [500, 1000, 2000, 4000, 4000, 4000, 4000, 4000, 4000];

/** Marks a message that was not taken, after a pause: its turn comes again. */
export const isPostponed = (error: unknown) => (error as { isPostponed?: boolean }).isPostponed === true;

/**
 * What a round of messages learns about the service that carries them. Once that is out of order the others fail at
 * once instead of waiting as long.
 */
export class Line {
  #outage?: Error;
  #untaken = 0;
  #silences = 0;

  async carry<T>(send: () => Promise<T>): Promise<T> {
    if (this.#outage) throw new Error(this.#outage.message); // this message was never sent
    try {
      const report = await send();
      this.#untaken = this.#silences = 0;
      return report;
    } catch (error) {
      const { isOutage, isUntaken, isSilence } = error as Outlook;
      this.#silences = isSilence ? this.#silences + 1 : 0;
      const pauseMs = isUntaken ? PAUSES_MS[this.#untaken++] : undefined;
      if (isOutage || this.#silences === 2 || (isUntaken && !pauseMs)) {
        this.#outage = error as Error;
      } else if (pauseMs) {
        await sleep(pauseMs);
        Object.assign(error as Error, { isPostponed: true });
      }
      throw error;
    }
  }
}
