import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/groups', page: lazy(() => import('./GroupsPage.tsx')) },
  { path: '/groups/archive', page: lazy(() => import('./GroupsArchivePage.tsx')) },
];
