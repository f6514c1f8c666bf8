import { afterAll, beforeAll, expect, test } from 'vitest';
import { schema } from '../../db/client.ts';
import { startDatabase, type TestDatabase } from '../../tests/support/database.ts';
import { setActiveTenant } from './identity/tenant.ts';
import { codedError } from './reasons.ts';
import { assertOwnReferences, fieldsOf, ownedRows } from './rows.ts';

const { grades, subjects, tenants } = schema;
const own = crypto.randomUUID();
const foreign = crypto.randomUUID();
const subject = crypto.randomUUID();
const nobody = crypto.randomUUID();
let database: TestDatabase;

beforeAll(async () => {
  database = await startDatabase();
  const { db } = database;
  const [tenantId = '', otherId = ''] = (await db.select().from(tenants)).map(({ id }) => id);
  await db.insert(grades).values([
    { id: own, tenantId, name: 'Own' },
    { id: foreign, tenantId: otherId, name: 'Foreign' },
  ]);
  await db.insert(subjects).values({ id: subject, tenantId, name: 'Own' });
  setActiveTenant(tenantId);
});
afterAll(() => database.stop());

test('an empty change answers the row, and refuses as any other would', async () => {
  const rows = ownedRows(grades, 'Grade', () => codedError('GONE', 'Gone', { left: 0 }));
  const change = (id: string) => rows.update(database.db, null, id, { name: undefined });
  expect(await change(own)).toMatchObject({ name: 'Own' });
  await expect(change(nobody)).rejects.toMatchObject({ code: 'GONE', details: { left: 0 } });
  await expect(change(foreign)).rejects.toThrow('Grade does not belong to your tenant');
});

test('a record may refer only to rows of its own centre', async () => {
  const check = (gradeIds: (string | null)[], subjectId?: string) =>
    assertOwnReferences(database.db, null, { Grade: [grades, gradeIds], Subject: [subjects, subjectId] });
  await check([null]);
  await check([own, own.toUpperCase()], subject);
  await expect(check([own, foreign], subject)).rejects.toThrow('Grade does not belong to your tenant');
  await expect(check([own], own)).rejects.toThrow('Subject not found');
});

test('each field has its order of spellings, and an empty one gives way', () => {
  const sent = { aId: 1, a_id: 2, bId: 1, b_id: 2, cId: null, c_id: 2, dId: null, other: 1 };
  const fields = fieldsOf(sent, ['aId', 'bId', 'cId', 'dId'], { camelFirst: ['bId', 'cId'] });
  expect(fields).toEqual({ aId: 2, bId: 1, cId: 2, dId: null });
});
