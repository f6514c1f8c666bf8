import type { Page } from 'playwright-core';
import { WEEKDAYS } from '../../common/schedule.ts';
import { type Measure, middle, startNearHost } from './measure.ts';

const GROUPS = 300;

export const calendarMonth: Measure = async ground => {
  for (let i = 0; i < GROUPS; i++) {
    const days = WEEKDAYS.filter((_, day) => day === i % 7 || day === (i + 3) % 7);
    const hour = 10 + (i % 6) * 2;
    const scheduleJson = { days, start_time: `${hour}:00`, end_time: `${hour + 1}:30`, location: null };
    await ground.make.group({ scheduleJson });
  }
  const page = await ground.openWindow(await startNearHost(ground), { path: '/schedule' });
  await page.locator('.lesson-event').first().waitFor();
  const months: number[] = [];
  const weeks: number[] = [];
  for (let i = 0; i < 7; i++) {
    months.push(await timeToView(page, 'dayGridMonth'));
    weeks.push(await timeToView(page, 'timeGridWeek'));
  }
  const figures = { monthMs: middle(months), weekMs: middle(weeks) };
  const line = `calendar of ${GROUPS} groups: a month ${figures.monthMs} ms (aim 600), a week ${figures.weekMs} ms`;
  return { figures, lines: [line] };
};

/** From the click until the lessons are drawn. Then it waits for the overrides to load. */
async function timeToView(page: Page, view: string) {
  const taken = await page.evaluate(async view => {
    const start = performance.now();
    document.querySelector<HTMLElement>(`.fc-${view}-button`)?.click();
    while (!document.querySelector(`.fc-${view}-view .lesson-event`))
      await new Promise(requestAnimationFrame);
    await new Promise(drawn => requestAnimationFrame(() => setTimeout(drawn)));
    return performance.now() - start;
  }, view);
  await page.waitForTimeout(1000);
  return taken;
}
