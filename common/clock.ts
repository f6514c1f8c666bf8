let correctionMs = 0;

/** The computer's clock counts as set by hand if it jumps by more than this. Smaller steps are the system's own. */
const SET_MS = 5000;

let readSteady = () => Date.now();
let aheadMs = 0;

/** `read` returns milliseconds that advance evenly, even while the computer sleeps or its clock is set. */
export function setSteadyClock(read: () => number) {
  readSteady = read;
  aheadMs = Date.now() - readSteady();
}

/** The right time, even if this computer's clock is wrong. */
export const now = () => new Date(Date.now() + clockCorrection());

/** Milliseconds to add to this computer's clock. The host finds them out and gives them to the window. */
export function clockCorrection() {
  const setByMs = Date.now() - readSteady() - aheadMs;
  aheadMs += setByMs;
  if (Math.abs(setByMs) > SET_MS) correctClock(correctionMs - setByMs);
  return correctionMs;
}

export function correctClock(ms: number) {
  correctionMs = ms;
}

/**
 * Corrects the clock by a server's: call this before the request, and what it returns with the `Date` header of the
 * answer. The server wrote that header between the two calls, so only a difference beyond that span is an error.
 */
export function startClockComparison() {
  const askedAt = Date.now();
  return (told: string | null) => {
    const second = Date.parse(told ?? '');
    const [least, most] = [second - Date.now(), second + 1000 - askedAt];
    // False without a valid header, or if this clock was set during the request.
    if (least <= most) correctClock(Math.min(most, Math.max(least, clockCorrection())));
  };
}
