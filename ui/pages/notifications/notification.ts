import { Bell, UserPlus } from 'lucide-react';
import type { TileStyle } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';

const NOTIFICATION_STYLES: Record<string, TileStyle> = {
  booking_request: { icon: PAGES.bookings.icon, tone: 'lavender' },
  user_created: { icon: UserPlus, tone: 'sky' },
};

export const notificationTypeStyle = (type: string): TileStyle =>
  NOTIFICATION_STYLES[type] ?? { icon: Bell, tone: 'neutral' };
