import { isTextKey, type TextKey, type TextParams, wholeOr } from './texts.ts';

interface Notice {
  title?: string;
  body?: string | null;
  i18nKey?: string | null;
  i18nParams?: Record<string, unknown> | null;
}

type Say = (key: TextKey, params?: TextParams) => string;

export const notificationTitle = (notice: Notice, say: Say) => noticeText(notice, 'title', say);
export const notificationBody = (notice: Notice, say: Say) => noticeText(notice, 'body', say);

/** In the reader's language. Without a text of ours, as it was stored. */
function noticeText(notice: Notice, part: 'title' | 'body', say: Say) {
  const stored = notice[part] ?? '';
  const key = `${notice.i18nKey}.${part}`;
  if (!isTextKey(key)) return stored;
  return wholeOr(stored, say(key, (notice.i18nParams ?? {}) as TextParams));
}
