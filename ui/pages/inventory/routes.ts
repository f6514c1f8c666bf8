import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/inventory', page: onDemand(() => import('./InventoryPage.tsx')) },
];
