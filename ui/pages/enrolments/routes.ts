import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/bookings', page: lazy(() => import('./BookingsPage.tsx')) },
  { path: '/bookings/archive', page: lazy(() => import('./BookingsArchivePage.tsx')) },
];
