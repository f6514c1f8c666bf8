/*
 * Tests the branch operations through the API of a started test centre, against a real database.
 * The centre is started once for the whole file, and the branches are emptied before each test, so
 * a test begins without even a default branch. Two tests use `collide` to make an operation meet
 * another transaction's uncommitted change.
 */
import { beforeEach, expect, test } from 'vitest';
import { asOneTransaction } from '../../db/connection.ts';
import { ALPHA, startCentre } from '../../tests/support/centre.ts';

const { ground, api, query, hostOf } = await startCentre();

beforeEach(async () => {
  await query('delete from branches');
});

/**
 * Keeps the order of the list, so that the tests can check the sorting too.
 */
const names = async (includeArchived?: boolean) =>
  (await api.branches.list({ includeArchived })).map(({ name }) => name);

/** Makes the call while another transaction hasn't committed `statement` yet. Returns the call's result or error. */
async function collide<T>(statement: string, values: unknown[], call: () => Promise<T>) {
  const { ended } = await asOneTransaction(ground.database.url, async other => {
    await other.query(statement, values);
    // The catch turns a failure into a plain value, so a caller can match a result or an error in
    // the same way.
    const ended = call().catch(error => error);
    // Waits until the call is blocked by the open transaction. Without this the transaction could
    // end first, and the test would pass without any collision.
    await expect.poll(ground.database.countWaiting).toBe(1);
    // The promise is wrapped in an object because an async function waits for a bare promise it
    // returns. The call can't finish before the transaction ends, so both would wait for each
    // other.
    return { ended };
  });
  return ended;
}

test('rows that a user of one branch creates without a branch belong to that branch', async () => {
  const { id: branchId } = await api.branches.create({ name: 'Maadi' });
  const desk = await hostOf('admin@alpha.test');
  await query(`update "user" set branch_id = $1 where email = 'admin@alpha.test'`, [branchId]);
  expect(await desk.api.groups.create({ name: 'Here', capacity: 5 })).toMatchObject({ branchId });
  expect(await desk.api.students.create({ fullName: 'Here' })).toMatchObject({ branchId });
  // Takes back the pin, which `beforeEach` doesn't do itself.
  await query(`update "user" set branch_id = null where email = 'admin@alpha.test'`);
});

test('the default branch comes by itself, and stands first', async () => {
  await api.branches.create({ name: 'Dokki' });
  const { id } = await api.branches.create({ name: 'Agouza' });
  await api.branches.archive(id);

  expect(await names()).toEqual(['Main Branch', 'Dokki']);
  // Agouza, though archived, sorts by name before Dokki; the default precedes both.
  expect(await names(true)).toEqual(['Main Branch', 'Agouza', 'Dokki']);
  // Main Branch and Dokki make 2; the archived Agouza isn't counted.
  expect(await api.branches.summary()).toMatchObject({ enabled: true, count: 2, userBranchId: null });

  await expect(api.branches.setDefault(id)).rejects.toMatchObject({
    message: 'Cannot make an archived branch the default',
  });
  await api.branches.unarchive(id);
  await api.branches.setDefault(id);
  // A single row also proves that Main Branch lost its flag.
  expect(await query('select id from branches where is_default')).toEqual([{ id }]);
});

test('if two desks create the default branch at once, both get the same', async () => {
  const insert = "insert into branches (tenant_id, name, is_default) values ($1, 'First', true)";
  const summary = await collide(insert, [ALPHA], api.branches.summary);
  // The summary must return the id of the row that the other transaction inserted, and no second
  // default may remain.
  expect(await query('select id, name from branches')).toEqual([
    { id: summary.defaultBranchId, name: 'First' },
  ]);
});

test.each([
  ['archive', 'is_default', 'Cannot archive the default branch. Promote another branch to default first.'],
  ['setDefault', 'is_archived', 'Cannot make an archived branch the default'],
] as const)('%s is refused when %s is set at the same moment', async (operation, column, message) => {
  const { id } = await api.branches.create({ name: 'Dokki' });
  // A column name can't be a query parameter, so it goes into the text; the id stays a parameter.
  const change = `update branches set ${column} = true where id = $1`;
  expect(await collide(change, [id], () => api.branches[operation](id))).toMatchObject({ message });
});

test('texts are trimmed, an empty one clears its field, and a name is needed', async () => {
  const { id } = await api.branches.create({ name: ' Dokki ', address: ' 5 Tahrir St ', phone: '0233 ' });
  // Only the address is in the patch, so the name and phone keep the trimmed values from `create`.
  expect(await api.branches.update(id, { address: '' })).toMatchObject({
    name: 'Dokki',
    address: null,
    phone: '0233',
    isDefault: false,
  });
  const nameless = { message: 'Branch name is required' };
  await expect(api.branches.create({ name: '  ' })).rejects.toMatchObject(nameless);
  await expect(api.branches.update(id, { name: ' ' })).rejects.toMatchObject(nameless);
});

test('another centre reaches none of them; staff change none, and learn their pin as it is now', async () => {
  const { id } = await api.branches.create({ name: 'Dokki' });
  const [beta, staff] = await Promise.all([hostOf('owner@beta.test'), hostOf('staff@alpha.test')]);
  for (const [operation, key] of [
    ['setDefault', 'edit'],
    ['archive', 'delete'],
    ['unarchive', 'edit'],
    ['update', 'edit'],
  ]) {
    const value = operation === 'update' ? { id, patch: { name: 'Theirs' } } : id;
    // The owner of the other centre gets past the permission check and fails on the branch's
    // tenant, whereas staff already fail on the permission.
    await expect(beta.call(`branches.${operation}`, value)).rejects.toMatchObject({
      message: 'Branch does not belong to your tenant',
    });
    await expect(staff.call(`branches.${operation}`, value)).rejects.toMatchObject({
      message: `Permission required: branches.${key}`,
    });
  }
  expect(await beta.api.branches.list({})).toMatchObject([{ name: 'Main Branch' }]);

  // Without a condition this pins every user, after the staff session was opened. The summary must
  // therefore read the stored pin.
  await query('update "user" set branch_id = $1', [id]);
  expect((await staff.api.branches.summary()).userBranchId).toBe(id);
  expect((await api.branches.summary()).userBranchId).toBeNull();
});
