/** Marks the failure of a service that cannot be reached or lets nobody in: the next call would fare no better. */
export const outage = <E extends Error>(error: E) => Object.assign(error, { isOutage: true });

/**
 * What a round of messages learns about the service that carries them. Once it is out of reach the others fail at
 * once instead of waiting as long, unless one has come through meanwhile: then a single connection broke.
 */
export class Line {
  #outage?: Error;
  #carried = 0;

  async carry<T>(send: () => Promise<T>): Promise<T> {
    if (this.#outage) throw this.#outage;
    const before = this.#carried;
    try {
      const report = await send();
      this.#carried++;
      return report;
    } catch (error) {
      if ((error as { isOutage?: boolean }).isOutage && this.#carried === before)
        this.#outage = error as Error;
      throw error;
    }
  }
}
