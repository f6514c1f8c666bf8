import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/groups', page: onDemand(() => import('./GroupsPage.tsx')) },
  { path: '/groups/archive', page: onDemand(() => import('./GroupsArchivePage.tsx')) },
];
