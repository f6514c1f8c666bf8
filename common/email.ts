/** An address as it is stored and compared, without the marks of direction that a chat or a contact adds unseen. */
export const normalizeEmail = (typed: unknown) =>
  String(typed ?? '')
    .replace(/\p{Cf}/gu, '')
    .trim()
    .toLowerCase();

/**
 * Something, an @, and a domain with a dot inside. A comma was meant as a dot, or parts two addresses. The dot is
 * looked for once: a long text must not take minutes.
 */
export const EMAIL_RE = /^[^\s@,;،]+@[^\s@,;،][^\s@.,;،]*\.[^\s@,;،]+$/;

export const isEmail = (address: string) => EMAIL_RE.test(address);
