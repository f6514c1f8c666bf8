import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/students', page: onDemand(() => import('./StudentsPage.tsx')) },
  { path: '/students/:id', page: onDemand(() => import('./StudentProfilePage.tsx')) },
];
