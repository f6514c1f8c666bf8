/** Gives a name the same colour wherever and whenever it is shown. */
export const hashString = (text: string) =>
  text.split('').reduce((hash, unit) => (hash * 31 + unit.charCodeAt(0)) >>> 0, 0);
