/** For colours, so that a name has the same one everywhere. */
export const hashString = (text: string) =>
  text.split('').reduce((hash, unit) => (hash * 31 + unit.charCodeAt(0)) >>> 0, 0);
