import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startCentre } from '../../tests/support/centre.ts';

const { host } = await startCentre({ ownLogins: false, user: null });

test('the snapshot tells what the installation has, and changes none of it', async () => {
  const fresh = await host.call('diagnostics.snapshot');
  expect(fresh).toMatchObject({
    userDataPath: host.userData,
    osEncryption: { available: true },
    tenant: { activeId: null, activeName: null },
    session: { signedIn: false, userEmail: null, userTenantId: null },
    files: {
      'session.bin': { exists: false, expectedAfter: 'sign-in' },
      'dbcred.bin': { exists: false, expectedAfter: 'sign-in' },
      'integkey.bin': { exists: false, expectedAfter: 'first Zoom/Teams use' },
    },
  });

  await host.signIn('owner@alpha.test');
  writeFileSync(join(host.userData, 'integkey.bin'), 'of another user of this computer');
  const files = () =>
    Object.keys(fresh.files).map(name => {
      const path = join(host.userData, name);
      return [statSync(path).mtimeMs, readFileSync(path, 'latin1')];
    });
  const before = files();
  const { tenant, session, files: states } = await host.call('diagnostics.snapshot');
  expect(tenant.activeName).toBe('Alpha');
  expect(session).toMatchObject({
    signedIn: true,
    userEmail: 'owner@alpha.test',
    userTenantId: tenant.activeId,
  });
  expect(Object.values(states).map(state => state.decryptable)).toEqual([true, true, false]);
  expect(files()).toEqual(before);
});
