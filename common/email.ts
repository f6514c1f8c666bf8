/** As addresses are stored and compared. Copied ones can contain invisible characters. */
export const normalizeEmail = (typed: unknown) =>
  String(typed ?? '')
    .replace(/\p{Cf}/gu, '')
    .trim()
    .toLowerCase();

/**
 * Refuses commas and semicolons: they are typing errors, or separate two addresses. The domain's first part has no dot,
 * so that a long text isn't searched again and again.
 */
export const EMAIL_RE = /^[^\s@,;،]+@[^\s@,;،][^\s@.,;،]*\.[^\s@,;،]+$/;

export const isEmail = (address: string) => EMAIL_RE.test(address);

/** Older students have an address at example.com if the family gave none. It counts as missing. */
export const isPlaceholderEmail = (email: string | null) => /^$|@example\.com$/i.test(email?.trim() ?? '');
