import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/users', page: onDemand(() => import('./UsersPage.tsx')), permission: 'users.view' },
  { path: '/users/:id', page: onDemand(() => import('./UserProfilePage.tsx')) },
];
