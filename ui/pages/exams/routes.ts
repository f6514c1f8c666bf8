import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/exams', page: onDemand(() => import('./ExamsPage.tsx')) },
  { path: '/exams/:id', page: onDemand(() => import('./ExamBuilderPage.tsx')) },
];
