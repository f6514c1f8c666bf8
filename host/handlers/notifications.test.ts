import { expect, test } from 'vitest';
import { ALPHA, startCentre } from '../../tests/support/centre.ts';

const { ground, api, query, hostOf } = await startCentre();

await query(
  `insert into notifications (tenant_id, user_id, type, title, created_at, read_at)
   select tenant_id, id, 'booking_request', n, now() - n * interval '1 minute', case when n > 3 then now() end
   from "user", generate_series(1, 130) as n where tenant_id = $1`,
  [ALPHA],
);

test.each([
  [{ limit: 0 }, 20, '1', 130],
  [{ limit: 1000, offset: -5 }, 100, '1', 130],
  [{ limit: -3, offset: 7.5 }, 1, '8', 130],
  [{ unreadOnly: true, offset: 1 }, 2, '2', 3],
])('the list of %j has %i rows', async (filter, length, first, total) => {
  const list = await api.notifications.list(filter);
  expect([list.rows.length, list.rows[0]?.title, list.total]).toEqual([length, first, total]);
});

test('the recent list has its own bounds', async () => {
  expect(await api.notifications.listRecent()).toHaveLength(10);
  expect(await api.notifications.listRecent({ limit: 80 })).toHaveLength(50);
});

test('everyone reads for himself', async () => {
  const admin = (await hostOf('admin@alpha.test')).api.notifications;
  const id = (await admin.listRecent())[0]?.id ?? '';

  expect(await api.notifications.markRead(id)).toEqual({ ok: true });
  await api.notifications.markAllRead();
  expect([await api.notifications.unreadCount(), await admin.unreadCount()]).toEqual([0, 3]);
  await admin.markRead(id);
  expect(await admin.unreadCount()).toBe(2);
});

test("before sign-in the desktop's notices take a language, and nothing else", async () => {
  const { desktopPush } = (await ground.startHost()).api;
  expect(await desktopPush.setLanguage('en')).toEqual({ enabled: true, cursorMs: 0, lang: 'en' });
  expect(await desktopPush.setLanguage('EN')).toMatchObject({ lang: 'ar' });
  await expect(desktopPush.setPrefs({ enabled: false })).rejects.toMatchObject({ code: 'AUTH_REQUIRED' });
});
