import type { PageRoute } from '../../shell/layout/family.ts';
import { DashboardPage } from './DashboardPage.tsx';

// Every morning begins here, so this page comes with the shell.
export const routes: PageRoute[] = [{ path: '/', page: DashboardPage }];
