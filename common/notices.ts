import { isTextKey, type TextKey, type TextParams, wholeOr } from './texts.ts';

interface Notice {
  title?: string;
  body?: string | null;
  i18nKey?: string | null;
  i18nParams?: Record<string, unknown> | null;
}

/** The notice's title or body in the reader's language; without a text of ours, as it was stored. */
export function noticeText(
  notice: Notice,
  part: 'title' | 'body',
  say: (key: TextKey, params?: TextParams) => string,
) {
  const stored = notice[part] ?? '';
  const key = `${notice.i18nKey}.${part}`;
  if (!isTextKey(key)) return stored;
  const role = `users.role.${notice.i18nParams?.role}`; // stored as its code
  const params = { ...notice.i18nParams, ...(isTextKey(role) && { role: say(role) }) };
  return wholeOr(stored, say(key, params as TextParams));
}
