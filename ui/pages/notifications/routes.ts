import { lazy } from 'react';
import type { PageRoute, Slots } from '../../shell/layout/domain.ts';
import { NotificationsBell } from './NotificationsBell.tsx';

export const routes: PageRoute[] = [
  { path: '/notifications', page: lazy(() => import('./NotificationsPage.tsx')) },
];

export const slots: Slots = { NotificationsBell };
