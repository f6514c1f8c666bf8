/*
 * Calls the example operations as owner, administrator, user without keys and stranger, and
 * compares the rows each call changes with what that user may do. The owner's run establishes
 * which operations write, and holds the lists below to that. The later tests rely on the lists,
 * together with `keyed`, and set permissions through `allow` before their attempts. The last test
 * looks for secrets in the window's storage and the host's files.
 */
import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { OperationName } from '../../host/bridge.ts';
import { startCentres } from './centres.ts';

const { ground, host, query, ours, operations, signInAs, attempt, secretsIn } = await startCentres();

/** Need no login: bookings by families, and the sign-in. */
const PUBLIC_WRITES: OperationName[] = [
  'auth.signIn',
  'bookingOtp.request',
  'bookingOtp.verify',
  'bookingRequests.cancel',
  'bookingRequests.create',
];
/** Change only the user's own data. */
const PERSONAL_WRITES: OperationName[] = [
  'auth.changePassword',
  'auth.signOut',
  'auth.updateProfile',
  'notifications.markAllRead',
  'notifications.markRead',
  'support.close',
  'support.create',
  'support.get',
  'support.reply',
];
/** Only for the owner, whatever permissions others have. */
const OWNERS_WRITES: OperationName[] = [
  'permissions.saveRolePermissions',
  'permissions.setRolePermission',
  'tenants.setVertical',
];
/** Need a permission although they change nothing. */
const GUARDED_READS: OperationName[] = [
  'bookingCodes.list',
  'bookingRequests.get',
  'bookingRequests.list',
  'bookingRequests.countByStatus',
  'bulkImport.recognize',
  'settings.sendWhatsAppTest',
];

/**
 * An operation without a key isn't tried key by key, but has to be in one of the lists if it
 * writes.
 */
const keyed = operations.filter(({ key }) => key);

/** Gives the user the permissions for which the condition is true, and removes all others. */
const allow = (email: string, condition: string, ...values: unknown[]) =>
  query(
    `insert into user_permissions (user_id, permission_key, allowed)
     select "user".id, key, ${condition} from "user", permissions where email = $1
     on conflict (user_id, permission_key) do update set allowed = excluded.allowed`,
    [email, ...values],
  );

test('the owner succeeds with every example, and those that write name their key or are listed here', async () => {
  const writes: OperationName[] = [];
  for (const { name, value, refusal } of operations) {
    const { failure, changes } = await attempt({ name, value });
    // `refusal` is undefined for an example that should succeed; otherwise it must equal the code,
    // or the message where there is no code. Soft checks let one run report every operation that
    // differs.
    expect.soft(failure && (failure.code ?? failure.message), name).toBe(refusal);
    if (changes.length) writes.push(name);
  }
  const guarded = keyed.map(({ name }) => name).filter(name => !GUARDED_READS.includes(name));
  // Works in both directions: a new write with neither key nor list entry fails, and so does a
  // listed operation that no longer changes anything.
  expect(new Set(writes)).toEqual(
    new Set([...guarded, ...PUBLIC_WRITES, ...PERSONAL_WRITES, ...OWNERS_WRITES]),
  );
});

test('an administrator is refused with every key but the right one, and needs no other', async () => {
  const email = 'admin@alpha.test';
  await signInAs(email);
  for (const [key, guarded] of Map.groupBy(keyed, ({ key }) => key)) {
    // First everything but the right key, then the right key alone. Together they show that the
    // key is needed and that it is enough. `$1` is the email, so the key is `$2`.
    await allow(email, 'key <> $2', key);
    for (const operation of guarded) {
      const refusal = { failure: { message: `Permission required: ${key}` }, changes: [] };
      expect.soft(await attempt(operation), operation.name).toMatchObject(refusal);
    }
    await allow(email, 'key = $2', key);
    // The owner's writes are left out, since for them even the right key isn't enough; they are
    // tried below with every permission.
    for (const operation of guarded.filter(({ name }) => !OWNERS_WRITES.includes(name))) {
      expect.soft((await attempt(operation)).failure, operation.name).toBeUndefined();
    }
  }
  await allow(email, 'true');
  for (const operation of operations.filter(({ name }) => OWNERS_WRITES.includes(name))) {
    // `failure: {}` asks only that there is a failure, whatever its code or message.
    expect.soft(await attempt(operation), operation.name).toMatchObject({ failure: {}, changes: [] });
  }
});

test.each([
  { who: 'a user without keys', email: 'staff@alpha.test', open: [...PUBLIC_WRITES, ...PERSONAL_WRITES] },
  { who: 'a stranger', email: null, open: PUBLIC_WRITES },
])('$who changes nothing else, sends nothing and is told no secret', async ({ email, open }) => {
  await signInAs(email);
  await allow('staff@alpha.test', 'false');
  const countSent = () => ground.mail.messages.length + ground.whatsApp.messages.length;
  // Earlier tests may have sent messages already, so only the difference counts.
  const sentBefore = countSent();
  // Tried besides the examples, because `settings.get` can return a different record for each
  // name.
  const otherRecord = { name: 'settings.get', value: 'whatsapp_integration' } as const;
  for (const operation of [...operations.filter(({ name }) => !open.includes(name)), otherRecord]) {
    // `answer` keeps both failure and reply, so an error text that gives away a secret is found
    // too.
    const { changes, ...answer } = await attempt(operation);
    expect.soft(changes, operation.name).toEqual([]);
    expect.soft(await secretsIn(JSON.stringify(answer)), operation.name).toEqual([]);
  }
  expect(countSent()).toBe(sentBefore);
});

test('neither the window nor the installation keeps a secret that the owner has looked at', async () => {
  await signInAs(ours.ownerEmail);
  const page = await ground.openWindow(host, { path: '/settings' });
  const stored = () => page.evaluate(() => JSON.stringify([localStorage, sessionStorage]));
  // Waits until the settings have reached the window's storage. Before that, finding no secret
  // there would prove nothing.
  await expect.poll(stored, { timeout: 30_000 }).toContain('smtpPassword');
  const files = globSync('*', { cwd: host.userData, withFileTypes: true }).filter(entry => entry.isFile());
  // `latin1` turns each byte into one character, so binary files can be searched as well.
  const kept = files.map(({ name }) => readFileSync(join(host.userData, name), 'latin1'));
  expect(await secretsIn([await stored(), ...kept].join())).toEqual([]);
});
