/*
 * Maps the two bookings paths to their pages, whose modules are imported through `onDemand`, not
 * statically.
 */
import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/bookings', page: onDemand(() => import('./BookingsPage.tsx')) },
  { path: '/bookings/archive', page: onDemand(() => import('./BookingsArchivePage.tsx')) },
];
