import { lazy } from 'react';
import type { PageRoute } from '../../shell/layout/domain.ts';

export const routes: PageRoute[] = [
  { path: '/question-banks', page: lazy(() => import('./QuestionBanksPage.tsx')) },
  { path: '/question-banks/:id', page: lazy(() => import('./QuestionBankDetailPage.tsx')) },
];
