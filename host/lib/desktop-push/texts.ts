import { notificationBody, notificationTitle } from '../../../common/notices.ts';
import { type TextKey, type TextParams, translate } from '../../../common/texts.ts';
import type { UnreadNotice } from '../control/client.ts';

export function resolveNotification(notice: Partial<UnreadNotice>, language: string) {
  const say = (key: TextKey, params?: TextParams) => translate(language === 'en' ? 'en' : 'ar', key, params);
  return { title: notificationTitle(notice, say), body: notificationBody(notice, say) };
}
