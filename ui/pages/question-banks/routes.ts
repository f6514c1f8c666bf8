/*
 * Ties the path of all question banks and that of one bank, by its id, to pages imported on
 * demand.
 */
import { onDemand } from '../../shell/kit/on-demand.tsx';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/question-banks', page: onDemand(() => import('./QuestionBanksPage.tsx')) },
  { path: '/question-banks/:id', page: onDemand(() => import('./QuestionBankDetailPage.tsx')) },
];
