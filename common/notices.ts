import { isTextKey, type TextKey, type TextParams } from './texts.ts';

/** The values for a notice's text. A role is stored as its code, and shown in the reader's language. */
export function noticeParams(
  stored: Record<string, unknown> | null | undefined,
  say: (key: TextKey) => string,
) {
  const role = `users.role.${stored?.role}`;
  return { ...stored, ...(isTextKey(role) && { role: say(role) }) } as TextParams;
}
