import { expect, test } from 'vitest';
import { ROLE_DEFAULTS } from '../../db/permission-catalog.ts';
import { startCentre } from '../../tests/support/centre.ts';

const { ground, host: owner } = await startCentre();
const [teacher, betaAdmin] = await Promise.all([ground.startHost(), ground.startHost()]);
await teacher.signIn('teacher@alpha.test');
await betaAdmin.signIn('admin@beta.test');

const mine = async () => new Set((await teacher.call('authz.getMine')).permissions);
const changeTeacher = (change: string) =>
  ground.database.query(`update "user" set ${change} where email = 'teacher@alpha.test'`);
const createSemester = () =>
  teacher.call('semesters.create', { name: 'Autumn', startDate: '2026-09-01', endDate: '2027-01-31' });

test('the owner may do everything, others what their role is granted', async () => {
  expect(await owner.call('authz.getMine')).toEqual({ role: 'super_admin', permissions: ['*'] });
  const { role, permissions } = await teacher.call('authz.getMine');
  expect(role).toBe('teacher');
  expect(permissions).toHaveLength(ROLE_DEFAULTS.teacher.length);
  await expect(createSemester()).rejects.toMatchObject({
    message: 'Permission required: semesters.create',
    code: 'PERMISSION_DENIED',
    name: 'PermissionDeniedError',
  });
});

test('every change of rights holds from the next operation on', async () => {
  const grant = (granted: unknown) =>
    owner.call('permissions.setRolePermission', {
      role: 'teacher',
      permissionKey: 'semesters.create',
      granted,
    });
  const override = (allowed: boolean) =>
    ground.database.query(
      `insert into user_permissions (user_id, permission_key, tenant_id, allowed)
       select id, 'semesters.create', tenant_id, $1 from "user" where email = 'teacher@alpha.test'
       on conflict (user_id, permission_key) do update set allowed = excluded.allowed`,
      [allowed],
    );

  await expect(grant('false')).rejects.toMatchObject({ message: 'granted must be true or false' });
  await grant(true);
  await grant(true);
  await createSemester();
  await override(false);
  await expect(createSemester()).rejects.toMatchObject({ code: 'PERMISSION_DENIED' });
  await grant(false);
  await override(true);
  await createSemester();

  await changeTeacher(`role = 'staff'`);
  const asStaff = await mine();
  expect(asStaff.has('inventory.sell') && asStaff.has('semesters.create')).toBe(true);
  expect(asStaff.has('attendance.edit')).toBe(false);

  await changeTeacher('is_active = false');
  await expect(createSemester()).rejects.toMatchObject({ code: 'PERMISSION_DENIED' });
  expect(await teacher.call('authz.getMine')).toEqual({ role: null, permissions: [] });
  await changeTeacher(`is_active = true, role = 'teacher'`);
});

test("a role's grants are saved as a whole, or stay as they were", async () => {
  const save = (permissionKeys: string[]) =>
    owner.call('permissions.saveRolePermissions', { role: 'staff', permissionKeys });
  const saved = async () =>
    (await owner.call('permissions.listRolePermissions'))
      .filter(grant => grant.role === 'staff')
      .map(grant => grant.permissionKey);

  await save(['users.view', 'groups.view']);
  await expect(save(['students.view', 'no.such.key'])).rejects.toMatchObject({ code: '23503' });
  await expect(save(['students.view', 'students.view'])).rejects.toMatchObject({ code: '23505' });
  expect((await saved()).sort()).toEqual(['groups.view', 'users.view']);

  const sets = [['students.view'], ['groups.view'], ['exams.view'], ['banks.view']];
  await Promise.all(sets.map(saved)); // opens the connections, so that the saves below run at once
  await Promise.all(sets.map(save));
  expect(sets).toContainEqual(await saved());
  await save([]);
  expect(await saved()).toEqual([]);
});

test('only the owner changes grants, and only those of the own centre', async () => {
  const grantsOf = (slug: string) =>
    ground.database.query(
      'select role, permission_key from role_permissions where tenant_id = (select id from tenants where slug = $1)',
      [slug],
    );
  const before = await grantsOf('beta');
  expect(before).not.toEqual([]);

  await owner.call('permissions.saveRolePermissions', { role: 'admin', permissionKeys: [] });
  expect(await grantsOf('beta')).toEqual(before);
  expect(await owner.call('permissions.listRolePermissions')).toHaveLength((await grantsOf('alpha')).length);

  const refused = { message: 'Only super_admin can manage role permissions', name: 'Error' };
  const change = { role: 'staff', permissionKey: 'users.edit', granted: true };
  await expect(betaAdmin.call('permissions.setRolePermission', change)).rejects.toMatchObject(refused);
  await expect(betaAdmin.call('permissions.saveRolePermissions', { role: 'staff' })).rejects.toMatchObject(
    refused,
  );
});
