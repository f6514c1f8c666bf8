import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  {
    path: '/permissions',
    page: lazy(() => import('./PermissionsPage.tsx')),
    permission: 'page.access_control.manage',
  },
];
