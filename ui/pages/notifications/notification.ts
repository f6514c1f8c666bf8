import { Bell, UserPlus } from 'lucide-react';
import { noticeParams } from '../../../common/notices.ts';
import { isTextKey, wholeOr } from '../../../common/texts.ts';
import type { VerticalT } from '../../shell/contexts/language.tsx';
import type { TileStyle } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';

interface NotificationItem {
  title: string;
  body: string | null;
  i18nKey?: string | null;
  i18nParams?: Record<string, unknown> | null;
}

export const notificationTitle = (item: NotificationItem, t: VerticalT) => notificationText(item, 'title', t);
export const notificationBody = (item: NotificationItem, t: VerticalT) => notificationText(item, 'body', t);

function notificationText(item: NotificationItem, part: 'title' | 'body', t: VerticalT) {
  const key = `${item.i18nKey}.${part}`;
  if (!isTextKey(key)) return item[part] ?? '';
  return wholeOr(item[part], t(key, noticeParams(item.i18nParams, t)));
}

const NOTIFICATION_STYLES: Record<string, TileStyle> = {
  booking_request: { icon: PAGES.bookings.icon, tone: 'lavender' },
  user_created: { icon: UserPlus, tone: 'sky' },
};

export const notificationTypeStyle = (type: string): TileStyle =>
  NOTIFICATION_STYLES[type] ?? { icon: Bell, tone: 'neutral' };
