import { globSync, readFileSync } from 'node:fs';
import axe from 'axe-core';
import { expect, onTestFinished, test } from 'vitest';
import { fillCentre } from '../local/sample/centre.ts';
import { routeOf, samplePaths } from '../local/sample/paths.ts';
import { ALPHA, startScreens } from './support/centre.ts';
import { visit, watchCalls } from './support/visit.ts';

const { ground, page, open, query, make } = await startScreens();
await fillCentre(ground.database.db, ALPHA);
const old = await make.earlierCentre();
await ground.pointAtStandIns();
await watchCalls(page);
await open('/profile', { theme: 'dark' });

/** A missing value, or a placeholder without one. Braces in formulas don't match: they follow a command or a sign. */
const GAP = /NaN|undefined|Invalid Date|\[object|(?<!\S)\{[a-z]\w+\}/;

/** The pages of rows that earlier versions have stored. */
const pageOf = { studentId: 'students', examId: 'exams', bankId: 'question-banks' };
const oldPaths = Object.values(old).flatMap(row =>
  Object.entries(row).flatMap(([column, id]) =>
    column in pageOf ? `/${pageOf[column as keyof typeof pageOf]}/${id}` : [],
  ),
);
const paths = [...Object.values(await samplePaths(query)).flat(), ...oldPaths];

test('the sample has an address of every page', () => {
  const routes = globSync('ui/pages/*/routes.ts').flatMap(file =>
    [...readFileSync(file, 'utf8').matchAll(/path: '([^']+)'/g)].map(([, path = '']) =>
      path.replace(/:\w+$/, ':id'),
    ),
  );
  expect(routes.length).toBeGreaterThan(30);
  const known = paths.map(routeOf);
  expect(routes.filter(route => !known.includes(route))).toEqual([]);
});

test.each(paths.map(path => [routeOf(path), path]))(
  '%s shows the sample centre without a failure, a gap in its words or a barrier',
  async (_, path) => {
    await visit(page, path);
    await page.getByRole('heading').first().waitFor();
    expect(new URL(page.url()).hash.split('?')[0]).toBe(`#${path}`);

    const failures = page.locator('[role=alert], [data-sonner-toast][data-type=error]');
    expect(await failures.allInnerTexts()).toEqual([]);
    expect(await page.locator('main').innerText()).not.toMatch(GAP);
    expect(await seriousBarriers()).toEqual([]);
  },
);

test.each(['/teachers/:id', '/students/:id', '/users/:id', '/attendance'])(
  '%s tells of a failed load instead of saying that there is nothing, and loads once the connection is back',
  async route => {
    await visit(page, '/profile');
    ground.database.cut();
    onTestFinished(ground.database.resume);
    await visit(page, paths.find(path => routeOf(path) === route) ?? '');
    const retry = page.locator('main').getByRole('alert').getByRole('button');
    await retry.waitFor();

    ground.database.resume();
    await retry.waitFor({ state: 'detached' });
    await page.locator('main .card').first().waitFor();
  },
);

test.each(['ar', 'en'] as const)("at half width a row's actions are in view (%s)", async language => {
  await page.setViewportSize({ width: 720, height: 900 });
  await open('/booking-requests', { language });
  const actions = await page.locator('tbody td:last-child').first().boundingBox();
  const table = await page.locator('.table-wrap').boundingBox();
  if (!actions || !table) throw new Error('The table is not shown');
  expect(actions.x).toBeGreaterThanOrEqual(table.x - 1);
  expect(actions.x + actions.width).toBeLessThanOrEqual(table.x + table.width + 1);
});

async function seriousBarriers() {
  await page.evaluate(`window.axe ?? (() => { ${axe.source} })(); 0`);
  const { violations } = await page.evaluate<axe.AxeResults>(`axe.run({ resultTypes: ['violations'] })`);
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .map(({ id, nodes }) => `${id}: ${nodes[0]?.html} ${nodes[0]?.failureSummary}`);
}
