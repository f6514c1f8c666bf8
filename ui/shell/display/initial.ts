/** The letter in a person's badge. */
export const userInitial = (name?: string | null, email?: string | null) =>
  [...(name || email || 'U').trim()][0]?.toUpperCase() ?? 'U';
