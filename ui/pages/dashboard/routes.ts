import type { PageRoute } from '../../shell/layout/domain.ts';
import { DashboardPage } from './DashboardPage.tsx';

// Not lazy: it is the first page that is shown.
export const routes: PageRoute[] = [{ path: '/', page: DashboardPage }];
