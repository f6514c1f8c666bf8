import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/users', page: lazy(() => import('./UsersPage.tsx')), permission: 'users.view' },
  { path: '/users/:id', page: lazy(() => import('./UserProfilePage.tsx')) },
];
