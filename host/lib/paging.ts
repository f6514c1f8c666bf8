/** `usual` if the caller asks for no number. */
export const limitOf = (asked: unknown, usual: number, most = Number.MAX_SAFE_INTEGER) =>
  within(Number(asked) || usual, 1, most);

export const offsetOf = (asked: unknown) => within(Number(asked) || 0, 0, Number.MAX_SAFE_INTEGER);

const within = (value: number, least: number, most: number) =>
  Math.trunc(Math.min(Math.max(value, least), most));
