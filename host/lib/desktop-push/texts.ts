import { noticeParams } from '../../../common/notices.ts';
import { findOwnText, interpolate, translate, wholeOr } from '../../../common/texts.ts';
import type { UnreadNotice } from '../control/client.ts';

/** Falls back on the other language, then on the texts that the control service stored. */
export function resolveNotification(
  { title, body, i18nKey, i18nParams }: Partial<UnreadNotice>,
  language: string,
) {
  const stored = { title: title ?? '', body: body ?? '' };
  if (!i18nKey) return stored;

  for (const table of language === 'en' ? (['en', 'ar'] as const) : (['ar', 'en'] as const)) {
    const params = noticeParams(i18nParams, key => translate(table, key));
    const [ownTitle, ownBody] = (['title', 'body'] as const).map(part =>
      wholeOr(stored[part], interpolate(findOwnText(table, `${i18nKey}.${part}`) ?? '', params)),
    );
    if (ownTitle || ownBody) return { title: ownTitle || stored.title, body: ownBody || stored.body };
  }
  return stored;
}
