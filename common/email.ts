/** An address as it is stored and compared. */
export const normalizeEmail = (typed: unknown) =>
  String(typed ?? '')
    .trim()
    .toLowerCase();

/** Something, an @, and a domain with a dot inside. The dot is looked for once: a long text must not take minutes. */
export const EMAIL_RE = /^[^\s@]+@[^\s@][^\s@.]*\.[^\s@]+$/;

export const isEmail = (address: string) => EMAIL_RE.test(address);
