import type { Page } from 'playwright-core';
import { fillCentre } from '../sample/centre.ts';
import { ALPHA } from '../sample/index.ts';
import { type Measure, middle } from './measure.ts';

/** The two pages that count a whole large centre, with the database next door and far away. */
export const reports: Measure = async ground => {
  await fillCentre(ground.database.db, ALPHA, 'large');
  await ground.database.query('analyze');
  const host = await ground.startHost();
  await host.signIn('owner@alpha.test');
  const page = await ground.openWindow(host);
  await page.getByRole('article').first().waitFor();

  const [reportsMs, dashboardMs] = await measurePages(page);
  ground.database.delay(50);
  const [farReportsMs, farDashboardMs] = await measurePages(page);
  return {
    figures: { dashboardMs, reportsMs, farDashboardMs, farReportsMs },
    lines: [
      `dashboard of a large centre: ${dashboardMs} ms (aim 600), 50 ms away: ${farDashboardMs} ms (aim 1000)`,
      `its reports: ${reportsMs} ms (aim 600), 50 ms away: ${farReportsMs} ms (aim 1000)`,
    ],
  };
};

async function measurePages(page: Page) {
  const [reports, dashboard]: [number[], number[]] = [[], []];
  for (let i = 0; i < 5; i++) {
    reports.push(await timeToFigures(page, '#/reports', '[role=tabpanel] article'));
    dashboard.push(await timeToFigures(page, '#/', '.dashboard article'));
  }
  return [middle(reports), middle(dashboard)] as const;
}

/** Then waits for the page's chart and for every placeholder to go, so that the next page has the host to itself. */
async function timeToFigures(page: Page, path: string, figures: string) {
  const taken = await page.evaluate(
    async ({ path, figures }) => {
      const start = performance.now();
      location.hash = path;
      while (!document.querySelector(figures)) await new Promise(requestAnimationFrame);
      return performance.now() - start;
    },
    { path, figures },
  );
  await page.waitForFunction(
    () => document.querySelector('.chart svg') && !document.querySelector('.skeleton'),
  );
  return taken;
}
