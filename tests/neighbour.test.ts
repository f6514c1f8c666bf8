import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { Client } from 'pg';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { schema } from '../db/client.ts';
import { ALPHA, BETA, startCentre } from './support/centre.ts';

/* What somebody can do with the database login of another centre, if the database was created with PostgreSQL 14. */

const { ground, api, make, query } = await startCentre();
const neighbour = new Client(await ground.control.databaseUrlOf('owner@beta.test'));
const ours = `morvelo_t_${ALPHA.replaceAll('-', '')}`;

beforeAll(async () => {
  await make.student({ fullName: 'Salma' });
  await api.bulkImport.students({ rows: [{ full_name: 'Omar' }] });
  await query('grant create on schema public to public');
  await neighbour.connect();
  await neighbour.query(`create function hashtext(varchar) returns int language sql as 'select 1'`);
  const env = { ...process.env, DATABASE_URL: ground.database.url };
  await promisify(execFile)(process.execPath, ['db/create.ts'], { env });
});
afterAll(() => neighbour.end());

const REFUSED = { code: '42501' };

test.each([
  ['a function', `create function lower(varchar) returns text language sql as 'select null'`],
  ['an operator', 'create operator = (function = texteq, leftarg = varchar, rightarg = text)'],
  ['a table', 'create table planted (id int)'],
  ['a schema', 'create schema planted'],
  [
    'a trigger',
    'create trigger planted after insert on students execute function suppress_redundant_updates_trigger()',
  ],
  ['our login', `set role ${ours}`],
  ['our password', `alter role ${ours} password 'known'`],
  [
    'a heading among the rights',
    `insert into permissions (key, label, category) values ('x.y', 'Call me', 'core')`,
  ],
  ['another name for a right', `update permissions set label = 'Call me'`],
  ['the lock of a right', 'select from permissions for share'],
  ['a student of ours', `insert into students (tenant_id, full_name) values ('${ALPHA}', 'Planted')`],
  [
    'a mail in our log',
    `insert into email_log (tenant_id, kind, to_address, subject, status) values ('${ALPHA}', 'x', 'x', 'x', 'sent')`,
  ],
  ['the passwords', 'select from account'],
  ['the sessions', 'select from session'],
])('is refused %s', async (_, statement) => {
  await expect(neighbour.query(statement)).rejects.toMatchObject(REFUSED);
});

test.each([
  ['reads', 'select from students, center_settings'],
  ['changes', `update students set full_name = 'Taken'`],
  ['deletes', 'delete from students'],
  ['locks', 'select from center_settings for update'],
  ['renames', `update tenants set name = 'Taken' where id = '${ALPHA}'`],
])('%s nothing of ours', async (_, statement) => {
  expect((await neighbour.query(statement)).rowCount).toBe(0);
});

test('holds up neither our imports nor our families’ codes', async () => {
  await ground.pointAtStandIns();
  const email = 'family@example.test';
  for (const name of [`import ${ALPHA}`, `booking_otp ${ALPHA} ${email}`])
    await neighbour.query('select pg_advisory_lock(hashtext($1))', [name]);
  await neighbour.query('begin; select from center_settings for update');
  expect(await api.bulkImport.students({ rows: [{ full_name: 'Mona' }] })).toMatchObject({ successCount: 1 });
  expect(await api.bookingOtp.request(email)).toHaveProperty('otpId');
  await neighbour.query('rollback');
});

test('deletes none of our files, whichever of his rows names them', async () => {
  const desk = await ground.startHost();
  await desk.signIn('owner@beta.test');
  const { id: teacherId } = await make.teacher();
  const file = { fileName: 'x.png', contentType: 'image/png', bytes: new Uint8Array([1]) };
  const { teacher } = await api.storage.uploadTeacherAvatar({ teacherId, ...file });
  const path = teacher.imagePath as string;

  const theirs = await make.teacher({ tenantId: BETA });
  await desk.api.teachers.update(theirs.id, { imagePath: path });
  await desk.api.storage.deleteTeacherAvatar(theirs.id);
  const bank = await make.row(schema.questionBanks, { tenantId: BETA, name: 'x' });
  const exam = await make.row(schema.exams, {
    tenantId: BETA,
    slug: 'x',
    openAt: new Date(),
    closeAt: new Date(),
  });
  const question = { position: 1, questionType: 'essay', correctAnswer: '', imagePath: path } as const;
  const inBank = await make.row(schema.bankQuestions, { ...question, bankId: bank.id });
  const inExam = await make.row(schema.examQuestions, { ...question, examId: exam.id });
  await desk.api.storage.deleteQuestionImage({ source: 'bank', questionId: inBank.id });
  await desk.api.storage.deleteQuestionImage({ source: 'exam', questionId: inExam.id });
  expect(ground.storage.objects.map(({ key }) => key)).toEqual([path]);
});
