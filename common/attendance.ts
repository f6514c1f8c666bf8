/** For how many seconds a session's code can hold. */
export const ROTATION = { min: 10, max: 300, usual: 30 };

export const heldRotation = (seconds?: number | null) =>
  Math.min(ROTATION.max, Math.max(ROTATION.min, seconds ?? ROTATION.usual));
