import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  {
    path: '/booking-codes',
    page: lazy(() => import('./BookingCodesPage.tsx')),
    permission: 'booking_codes.view',
  },
];
