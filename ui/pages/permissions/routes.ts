import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  {
    path: '/permissions',
    page: onDemand(() => import('./PermissionsPage.tsx')),
    permission: 'page.access_control.manage',
  },
];
