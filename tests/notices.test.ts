import { expect, test } from 'vitest';
import { WEEKDAYS } from '../common/schedule.ts';
import type { Fault } from '../local/stand-ins/faults.ts';
import { startCentre } from './support/centre.ts';

const FAMILIES = 12;

const { ground, host, make, query, hostOf } = await startCentre({ clock: '2026-03-01T10:00:00Z' });
const desks = [host, await hostOf('owner@alpha.test')];
const { mail, whatsApp } = ground;
await ground.pointAtStandIns();

const scheduleJson = { days: WEEKDAYS, start_time: '16:00', end_time: '17:30', location: null };
const { id: groupId } = await make.group({ scheduleJson });
await Promise.all(Array.from({ length: FAMILIES }, () => make.enrolment({ groupId })));

let day = 10;

/** Cancels a lesson on each desk at once. Returns how many messages have arrived, and fails if one arrived twice. */
async function cancelOn(...hosts: typeof desks) {
  mail.messages.length = whatsApp.messages.length = 0;
  const start = performance.now();
  await Promise.all(
    hosts.map(async ({ api: { lessons } }) => {
      const lesson = { groupId, originalDate: `2026-03-${day++}`, originalStartTime: '16:00' };
      return lessons.cancel(lesson);
    }),
  );
  expect(performance.now() - start).toBeLessThan(60_000);
  const mails = mail.messages.map(({ to, subject }) => to + subject);
  const chats = whatsApp.messages.map(({ to, body }) => to + body);
  expect([new Set(mails).size, new Set(chats).size]).toEqual([mails.length, chats.length]);
  return { mails: mails.length, chats: chats.length };
}

test.each<[string, { limit?: number; fault?: Fault; chats?: number }]>([
  ['take two connections at a time', {}],
  ['take one connection at a time', { limit: 1 }],
  ['refuse some messages for now', { fault: 'refuses' }],
  // If the gateway may have accepted the message, it isn't sent again.
  ['drop the line at some messages', { fault: 'resets', chats: FAMILIES * (5 / 6) }],
  ['take some messages without an answer', { fault: 'hangs' }],
])('all families hear of each lesson once when the services %s', async (_, trouble) => {
  const { limit, fault = null, chats = FAMILIES } = trouble;
  for (const service of [mail, whatsApp]) {
    service.limit(limit);
    service.behave(fault);
  }
  expect(await cancelOn(host)).toEqual({ mails: FAMILIES, chats });
  expect(await cancelOn(...desks)).toEqual({ mails: 2 * FAMILIES, chats: 2 * chats });
});

test('five cancellations at one desk starve neither each other nor the booking code that somebody waits for', async () => {
  for (const service of [mail, whatsApp]) service.limit(1);
  const cancelled = cancelOn(host, host, host, host, host);
  await expect.poll(() => mail.messages.length).toBeGreaterThan(2);
  await host.api.bookingOtp.request('waits@family.test', 'ar');
  expect(mail.messages.findIndex(({ to }) => to === 'waits@family.test')).toBeLessThan(FAMILIES);
  expect(await cancelled).toEqual({ mails: 5 * FAMILIES + 1, chats: 5 * FAMILIES });
});

test('a database that goes away in the middle of a round leaves no family untold, and none unlogged', async () => {
  const log = `select distinct to_address, reference_id from email_log where status = 'sent'`;
  const before = (await query(log)).length;
  let asked = 0;
  whatsApp.answer(() => {
    if (++asked === 3) ground.database.cut();
    return undefined;
  });
  expect(await cancelOn(host)).toEqual({ mails: FAMILIES, chats: FAMILIES });
  ground.database.resume();
  await expect.poll(async () => (await query(log)).length - before).toBe(2 * FAMILIES);
});

test('a dead mail server costs a round less than a minute, and no family its WhatsApp message', async () => {
  await query(`update center_settings set value = value || '{"smtpPort": 1}' where key = 'default'`);
  expect(await cancelOn(host)).toEqual({ mails: 0, chats: FAMILIES });
});
