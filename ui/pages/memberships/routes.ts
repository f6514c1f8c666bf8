import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/memberships', page: lazy(() => import('./MembershipsPage.tsx')) },
  { path: '/memberships/:tierId', page: lazy(() => import('./TierDetailPage.tsx')) },
];
