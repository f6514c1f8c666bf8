import { expect, test } from 'vitest';
import { startCentre } from '../../tests/support/centre.ts';

const { ground, host, make } = await startCentre({ user: 'staff@alpha.test' });
const search = (text?: string) => host.call('search.global', text);

await ground.database.query(`
  with centre as (select id, slug from tenants),
  a as (select id from centre where slug = 'alpha'), b as (select id from centre where slug = 'beta'),
  s as (insert into students (tenant_id, full_name, phone, archived_for_vertical_switch_at)
    select a.id, v.name, v.phone, v.archived::timestamptz from a, (values
      ('Zed 50% off', '0100', null), ('Zed 500 off', null, null), ('Zed a_b', null, null), ('Zed aXb', null, null),
      ('Zed c\\d', null, null), ('Zed gone', null, '2026-01-01')) v (name, phone, archived)
    union all select b.id, 'Zed of Beta', null, null from b
    union all select a.id, 'Many ' || n, null, null from a, generate_series(1, 7) n returning id),
  t as (insert into teachers (tenant_id, name, email, active)
    select id, 'Zed on', 'on@zed.test', true from a union all select id, 'Zed off', null, false from a returning id),
  u as (insert into subjects (tenant_id, name, status)
    select id, 'Zed ' || status, status from a, unnest('{active,inactive,archived}'::text[]) status returning id)
  insert into groups (tenant_id, name, status)
    select id, 'Zed ' || status, status from a, unnest('{active,inactive}'::text[]) status`);

test('every character that is typed stands for itself', async () => {
  const names = async (text: string) =>
    (await search(text)).students.map(row => (row as { fullName: string }).fullName);
  expect(await names('50%')).toEqual(['Zed 50% off']);
  expect(await names('a_b')).toEqual(['Zed a_b']);
  expect(await names(' C\\D ')).toEqual(['Zed c\\d']);
  expect(await names("' or true --")).toEqual([]);
});

test('only what the centre works with now is found', async () => {
  const found = await search('zed');
  expect(found.students).toHaveLength(5);
  expect(found.teachers).toEqual([expect.objectContaining({ name: 'Zed on' })]);
  expect(found.subjects.map(row => (row as { name: string }).name).sort()).toEqual([
    'Zed active',
    'Zed inactive',
  ]);
  expect(found.groups).toEqual([{ id: expect.any(String), name: 'Zed active' }]);
});

test('whose name begins with the text comes first, and of these the shortest name', async () => {
  const others = ['Ali', 'Adel', 'Sami', 'Omar', 'Amr'];
  for (const fullName of [...others.map(name => `${name} Zaki`), ...others.map(name => `Zaki Aly ${name}`)])
    await make.student({ fullName });
  await make.student({ fullName: 'Zaki Aly' });
  expect((await search('zaki')).students[0]).toMatchObject({ fullName: 'Zaki Aly' });
});

test('it answers at most five of a kind, and nothing to less than two characters', async () => {
  expect((await search('many')).students).toHaveLength(5);
  for (const text of ['z', ' z ', undefined])
    expect(await search(text)).toEqual({ students: [], teachers: [], subjects: [], groups: [] });
});
