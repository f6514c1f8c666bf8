import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/semesters', page: onDemand(() => import('./SemestersPage.tsx')) },
  { path: '/semesters/archive', page: onDemand(() => import('./SemestersArchivePage.tsx')) },
];
