import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/teachers', page: onDemand(() => import('./TeachersPage.tsx')) },
  { path: '/teachers/archive', page: onDemand(() => import('./TeachersArchivePage.tsx')) },
  { path: '/teachers/:id', page: onDemand(() => import('./TeacherProfilePage.tsx')) },
];
