/** How long an attendance code is valid, in seconds. */
export const ROTATION = { min: 10, max: 300, usual: 30 };

export const heldRotation = (seconds?: number | null) =>
  Math.min(ROTATION.max, Math.max(ROTATION.min, seconds ?? ROTATION.usual));
