import { areASlipApart } from './letters.ts';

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

/** Older students have an address at example.com if the family gave none. Mistyped ones reach nobody either. */
export const isPlaceholderEmail = (email: string | null) =>
  /^$|@example\.com$/i.test(email?.trim() ?? '') || Boolean(meantDomain(email));

const PROVIDERS = ['gmail.com', 'yahoo.com', 'hotmail.com', 'outlook.com', 'icloud.com'];
/** Providers too, though one letter away from gmail.com. */
const ALSO_REAL = ['mail.com', 'email.com', 'ymail.com'];

/** The large provider that was meant, if the address's domain differs from it by one slip. */
export function meantDomain(email: string | null) {
  const domain = normalizeEmail(email).split('@')[1];
  if (!domain || ALSO_REAL.includes(domain)) return;
  return PROVIDERS.find(provider => domain !== provider && areASlipApart(domain, provider));
}
