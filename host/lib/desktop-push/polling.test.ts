import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type Reply, serveJson } from '../../../local/stand-ins/listen.ts';
import type { Desktop } from '../../desktop/index.ts';
import { type SessionContext, setCurrentSession } from '../identity/session.ts';
import { setDesktop } from '../installation/desktop.ts';
import { shouldPollNow } from './policy.ts';
import { pollOnce } from './polling.ts';
import { setDesktopPushLanguage, setDesktopPushPrefs } from './prefs.ts';

test.each([
  [59.95, 'active', true, true],
  [20, 'active', true, false],
  [60, 'active', false, false],
  [900, 'unknown', false, true],
  [9000, 'idle', true, false],
  [9000, 'locked', true, false],
] as const)('%d s after the last poll, %s, focus %s: %s', (seconds, idleState, focused, polls) => {
  expect(shouldPollNow({ nowMs: seconds * 1000, idleState, focused })).toBe(polls);
});

test('entries are shown once, oldest first, and a click leads to their page', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'morvelo-push-'));
  onTestFinished(() => rmSync(userData, { recursive: true }));
  const file = join(userData, 'desktop-push-prefs.json');
  writeFileSync(file, '{"cursorMs": 5, "unknown": 1}');
  const shown: Parameters<Desktop['showNotification']>[0][] = [];
  setDesktop({
    name: 'Morvelo Pro',
    userData,
    showNotification: notice => void shown.push(notice),
  } as Desktop);

  const asked: unknown[] = [];
  let reply: Reply = { status: 503 };
  const service = await serveJson(async request => {
    asked.push(await json(request));
    return reply;
  });
  onTestFinished(service.stop);
  vi.stubEnv('CONTROL_SERVICE_URL', service.url);
  const target = { window: { focus: vi.fn(), hasFocus: () => true }, navigate: vi.fn() };

  await pollOnce(target); // nobody is signed in
  setCurrentSession({ user: { id: 'mona', tenantId: 'nile' } } as SessionContext);
  await pollOnce(target); // the service fails

  setDesktopPushLanguage('en');
  const rows = [
    {
      title: 'مخزّن',
      i18nKey: 'notifications.events.subscription_created',
      i18nParams: { studentName: 'Omar' },
      link: '/bookings',
    },
    { title: 'Stored', body: 'As it came', i18nKey: 'notifications.events.unknown' },
    {},
  ];
  reply = { body: { rows, serverTimeMs: 77 } };
  await Promise.all([pollOnce(target), pollOnce(target)]);
  reply = { body: {} };
  await pollOnce(target);

  // If another user signs in during a poll, its notices aren't shown.
  reply = { body: { rows, serverTimeMs: 99 } };
  const underWay = pollOnce(target);
  setCurrentSession({ user: { id: 'mona', tenantId: 'nile' } } as SessionContext);
  await underWay;
  setDesktopPushPrefs({ enabled: false });
  setDesktopPushPrefs({ enabled: 'true' });
  await pollOnce(target);

  expect(asked).toMatchObject([5, 5, 77, 77].map(sinceMs => ({ tenantId: 'nile', userId: 'mona', sinceMs })));
  expect(shown).toMatchObject([
    { title: 'Morvelo Pro', body: '' },
    { title: 'Stored', body: 'As it came' },
    { title: 'New enrollment', body: 'Omar enrolled in {groupName}' },
  ]);
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({
    enabled: false,
    cursorMs: 77,
    lang: 'en',
    unknown: 1,
  });

  await shown[0]?.onClick?.();
  await shown[2]?.onClick?.();
  expect(target.window.focus).toHaveBeenCalledTimes(2);
  expect(target.navigate.mock.calls).toEqual([['/bookings']]);
});
