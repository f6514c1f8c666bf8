/*
 * Loads the code of the page only when its path is opened.
 */
import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  {
    path: '/booking-requests',
    page: lazy(() => import('./BookingRequestsPage.tsx')),
  },
];
