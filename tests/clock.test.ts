/*
 * Creates an attendance session on a host whose clock is ahead, then shows a code for it on that
 * computer and on one whose clock is behind. `computerWith` shifts a host and its page by the same
 * offset, while the clock of the test process serves as the true time.
 */
import { expect, test } from 'vitest';
import { DAY_MS } from '../common/day.ts';
import { startCentre } from './support/centre.ts';
import { controlsOf } from './support/controls.ts';

const { ground, make } = await startCentre({ user: null });

/** A computer of the centre, whose clock is wrong by `clockOffset` milliseconds. */
async function computerWith(clockOffset: number) {
  const host = await ground.startHost({ env: { TEST_CLOCK_OFFSET: String(clockOffset) } });
  await host.signIn('owner@alpha.test');
  const page = await ground.openWindow(host, { path: '/attendance' });
  await page.context().clock.setSystemTime(Date.now() + clockOffset);
  return { host, page, ...controlsOf(page) };
}

test('two computers whose clocks differ by days store the true time and show the same valid code', async () => {
  const group = await make.group({ name: 'فيزياء' });
  const [ahead, behind] = await Promise.all([computerWith(DAY_MS), computerWith(-DAY_MS)]);
  const session = { groupId: group.id, method: 'code', rotationSeconds: 300 } as const;
  const { startedAt } = await ahead.host.api.attendance.createSession(session);
  // The minute of slack covers the call itself; a host that stored its own time would miss by
  // `DAY_MS`.
  expect(Math.abs(Date.now() - +startedAt)).toBeLessThan(60_000);

  const codeExpiresAt = new Date(Date.now() + 300_000);
  ground.control.answer('attendance-session-code', { body: { publicCode: '482913', codeExpiresAt } });
  for (const { page, button } of [ahead, behind]) {
    await button('تحديث').click();
    await page.getByRole('button', { name: 'فيزياء' }).click();
    await page.getByText('482913').waitFor();
    // Accepts `0s` to `299s`. A page that counted with its own clock would be off by the whole
    // offset and never match.
    await page.getByText(/^[12]?\d?\ds$/).waitFor();
  }
});
