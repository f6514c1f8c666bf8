import { writeFileSync } from 'node:fs';
import { beforeEach, expect, it, vi } from 'vitest';
import { useTestDesktop } from '../../../tests/support/desktop.ts';
import { userFile } from '../installation/desktop.ts';
import { assertTenantOwns, keepTenantId, readKeptTenantId, setActiveTenant, tenantIdFor } from './tenant.ts';

const [OWN, OTHER] = ['a1a1a1a1-0000-4000-8000-000000000001', 'b2b2b2b2-0000-4000-8000-000000000002'];
const ofUser = (tenantId: string | null) => ({ user: { tenantId } });

beforeEach(() => {
  useTestDesktop();
});

it("works for the signed-in user's centre, else for the installation's", () => {
  expect(tenantIdFor()).toBeNull();
  setActiveTenant(OWN);
  expect(tenantIdFor()).toBe(OWN);
  expect(tenantIdFor(ofUser(null))).toBe(OWN);
  expect(tenantIdFor(ofUser(OTHER))).toBe(OTHER);
  setActiveTenant(null);
});

it('lets nobody reach the row of another centre', () => {
  const reach = (tenantId: string | null, row?: { tenantId: string }) => () =>
    assertTenantOwns(ofUser(tenantId), row, 'Group');
  expect(reach(OWN, { tenantId: OWN })).not.toThrow();
  expect(reach(OWN, { tenantId: OTHER })).toThrow('Group does not belong to your tenant');
  expect(reach(OWN)).toThrow('Group not found');
  expect(reach(null, { tenantId: OWN })).toThrow('Group not found');
});

it('is bound by the settings only while it keeps no centre of its own', () => {
  vi.stubEnv('TENANT_ID', ` ${OTHER.toUpperCase()} `);
  expect(readKeptTenantId()).toBe(OTHER);
  keepTenantId(OWN);
  expect(readKeptTenantId()).toBe(OWN);
  writeFileSync(userFile('tenant'), 'damaged');
  vi.stubEnv('TENANT_ID', 'no id');
  expect(readKeptTenantId()).toBeNull();
});
