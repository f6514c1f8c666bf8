/** What a real service does to a message now and then: it refuses it for now, drops the line, or takes it in silence. */
export const MANNERS = ['refuses', 'resets', 'hangs'] as const;
export type Manner = (typeof MANNERS)[number];

/** One message in so many: enough for a round of families to meet it several times. */
const ONE_IN = 6;

/** How many connections or calls a service serves side by side. */
export const USUAL_LIMIT = 2;

/** After so long a router forgets a line on which nothing is said. */
export const FORGOTTEN_AFTER_MS = 1000;

export function createManners(manner: Manner | null = null) {
  let count = 0;
  return {
    /** With null it treats every message well again. */
    behave(next: Manner | null) {
      manner = next;
      count = 0;
    },
    /** What becomes of the next message, beginning with the first. */
    next: () => (count++ % ONE_IN === 0 ? manner : null),
  };
}
