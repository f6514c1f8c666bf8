import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute, Slots } from '../../shell/layout/domain.ts';
import { NotificationsBell } from './NotificationsBell.tsx';

export const routes: PageRoute[] = [
  { path: '/notifications', page: onDemand(() => import('./NotificationsPage.tsx')) },
];

export const slots: Slots = { NotificationsBell };
