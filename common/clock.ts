let correctionMs = 0;

/** Less may be its rounding, or a clock that is brought right bit by bit. */
const SET_MS = 5000;

let readSteady = () => Date.now();
let aheadMs = 0;

/** The host's: it goes on evenly when this computer sleeps, and when somebody sets its clock. */
export function setSteadyClock(read: () => number) {
  readSteady = read;
  aheadMs = Date.now() - readSteady();
}

/** The time that the whole centre goes by, however wrong this computer's clock is. */
export const now = () => new Date(Date.now() + clockCorrection());

/** What this computer's clock lacks to that time; the host learns it and hands it to the window. */
export function clockCorrection() {
  const setByMs = Date.now() - readSteady() - aheadMs;
  aheadMs += setByMs;
  if (Math.abs(setByMs) > SET_MS) correctClock(correctionMs - setByMs);
  return correctionMs;
}

let onCorrected = (_ms: number) => {};

export function whenClockIsCorrected(listener: typeof onCorrected) {
  onCorrected = listener;
}

export function correctClock(ms: number) {
  if (ms === correctionMs) return;
  correctionMs = ms;
  onCorrected(ms);
}

/**
 * Learns from a right clock: call it before the question, and the result with the time that the answer tells in whole
 * seconds. Its clock was read at some moment in between; only a difference that this leaves unexplained counts.
 */
export function startClockComparison() {
  const askedAt = Date.now();
  return (told: string | null) => {
    const second = Date.parse(told ?? '');
    const [least, most] = [second - Date.now(), second + 1000 - askedAt];
    // Otherwise the answer holds no time, or somebody has set this clock meanwhile.
    if (least <= most) correctClock(Math.min(most, Math.max(least, clockCorrection())));
  };
}
