import { isTextKey, type TextKey, type TextParams } from './texts.ts';

/** What fills a notice's text. It is stored with a role's code, which everybody reads in his own language. */
export function noticeParams(
  stored: Record<string, unknown> | null | undefined,
  say: (key: TextKey) => string,
) {
  const role = `users.role.${stored?.role}`;
  return { ...stored, ...(isTextKey(role) && { role: say(role) }) } as TextParams;
}
