/** Already used as paths by the public web application and by this application's pages. */
const RESERVED_SLUGS = new Set(
  `booking attendance admin api login logout settings students teachers subjects groups semesters bookings
   booking-codes booking-requests forms permissions users profile activity notifications public static assets
   app www`.split(/\s+/),
);

const PATTERN = /^[a-z0-9](?:[a-z0-9-]{1,48}[a-z0-9])?$/;

export function validateTenantSlug(input: unknown) {
  const value = typeof input === 'string' ? input.trim().toLowerCase() : '';
  const code = brokenRule(value);
  return code ? ({ ok: false, code } as const) : ({ ok: true, value } as const);
}

export type SlugFault = NonNullable<ReturnType<typeof brokenRule>>;

function brokenRule(slug: string) {
  if (!slug) return 'SLUG_REQUIRED';
  if (slug.length < 3) return 'SLUG_TOO_SHORT';
  if (slug.length > 50) return 'SLUG_TOO_LONG';
  if (!PATTERN.test(slug)) return 'SLUG_INVALID_CHARS';
  if (slug.includes('--')) return 'SLUG_DOUBLE_HYPHEN';
  if (RESERVED_SLUGS.has(slug)) return 'SLUG_RESERVED';
}
