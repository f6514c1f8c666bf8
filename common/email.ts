/** An address as it is stored and compared. */
export const normalizeEmail = (typed: unknown) =>
  String(typed ?? '')
    .trim()
    .toLowerCase();

export const isEmail = (address: string) => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address);
