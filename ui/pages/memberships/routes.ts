/*
 * Maps the membership paths to their pages, each behind a dynamic import handed to `onDemand`.
 */
import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/memberships', page: onDemand(() => import('./MembershipsPage.tsx')) },
  { path: '/memberships/:tierId', page: onDemand(() => import('./TierDetailPage.tsx')) },
];
