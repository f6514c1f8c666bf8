import { beforeEach, expect, test } from 'vitest';
import { ALPHA, BETA, startCentre } from '../../tests/support/centre.ts';
import { uploadTimeoutMs } from '../lib/control/storage.ts';

const bytes = new Uint8Array([137, 80, 78, 71]);
const photo = { fileName: 'Photo.PNG', contentType: 'image/png', bytes };

const { ground, hostOf } = await startCentre({ user: null });
const host = await hostOf('admin@alpha.test');
let teacherId: string;

beforeEach(async () => {
  ground.storage.objects.length = 0;
  ground.control.requests.length = 0;
  teacherId = await insert('teachers', { tenant_id: ALPHA, name: 'Mona' });
});

/**
 * Inserts directly, past the operations and their permission checks, and so can also create rows
 * of another centre. Table and column names go into the statement as text, so pass only fixed
 * names; the values are bound, and two columns give `values ($1,$2)`.
 */
async function insert(table: string, row: Record<string, unknown>) {
  const columns = Object.keys(row);
  const places = columns.map((_, i) => `$${i + 1}`);
  const statement = `insert into ${table} (${columns}) values (${places}) returning id`;
  const [inserted] = await ground.database.query(statement, Object.values(row));
  return inserted.id as string;
}

const stored = () => ground.storage.objects.map(object => object.key);
const asked = (name: string) => ground.control.requests.filter(request => request.name === name);

async function imageOf(table: string, id: string) {
  const [row] = await ground.database.query(`select image_path from ${table} where id = $1`, [id]);
  return row.image_path;
}

test('a new photo takes the place of the old one, and is removed on request', async () => {
  const upload = () => host.call('storage.uploadTeacherAvatar', { teacherId, ...photo });
  const first = await upload();
  // The key ends in a number taken from the time of the upload, so a later photo gets a key of its
  // own.
  expect(first.teacher.imagePath).toMatch(new RegExp(`^tenants/${ALPHA}/teachers/${teacherId}/\\d+\\.png$`));
  expect(Buffer.from(await (await fetch(first.url)).arrayBuffer())).toEqual(Buffer.from(bytes));

  const second = await upload();
  // Only the second key is left, because replacing a photo also deletes the old object.
  expect(stored()).toEqual([second.teacher.imagePath]);
  expect(await host.call('storage.deleteTeacherAvatar', teacherId)).toMatchObject({ imagePath: null });
  expect(stored()).toEqual([]);
});

test('a photo of any size arrives', async () => {
  // More than a megabyte goes through the call and the upload; the length that comes back shows
  // that nothing was cut off.
  const taken = { ...photo, bytes: new Uint8Array(1_300_001) };
  const { url } = await host.call('storage.uploadTeacherAvatar', { teacherId, ...taken });
  expect((await (await fetch(url)).arrayBuffer()).byteLength).toBe(taken.bytes.length);
});

// The ending of the name wins if it is two to five Latin letters or digits: 'x.JPEG' gives jpeg
// although the type says PNG. A name without a dot is tested whole, so 'photo' becomes the ending.
// Otherwise the type decides, and 'bin' is the last resort.
test.each([
  ['x.JPEG', 'image/png', 'jpeg'],
  ['photo', 'image/jpeg', 'photo'],
  ['صورة', 'image/jpeg', 'jpg'],
  ['a.b c', 'image/svg+xml', 'svg+xml'],
  ['صورة', 'image/../../../x', '..'],
  ['صورة', '', 'bin'],
])('the name %j and the type %j end a key in .%s', async (fileName, contentType, ending) => {
  const file = { fileName, contentType, bytes };
  const { url } = await host.call('storage.uploadTeacherAvatar', { teacherId, ...file });
  // Strips all up to the dot after the number. Of `image/../../../x` only '..' is left, since the
  // match stops at the next slash, so a type cannot add folders to the key.
  expect(url.replace(/.*\/\d+\./, '')).toBe(ending);
});

// Three ways to fail before the row changes: a refusal, whose code and message reach the caller,
// an answer without an address, and an address that the storage rejects.
test.each([
  ['refuses', { status: 403, body: { error: { code: 'NO', message: 'No' } } }, { code: 'NO', message: 'No' }],
  ['gives no address', { body: {} }, { message: 'The control service returned no upload address' }],
  [
    'gives a wrong address',
    () => ({ body: { url: `${ground.storage.url}/x` } }),
    { message: 'R2 upload failed: HTTP 403 SignatureDoesNotMatch' },
  ],
])('when the service %s, the old photo stays', async (_, reply, failure) => {
  const upload = () => host.call('storage.uploadTeacherAvatar', { teacherId, ...photo });
  const { teacher } = await upload();
  // Set only after the first upload, so that there is an old photo to keep. Null brings back the
  // normal answers.
  ground.control.answer('storage-presign', reply);
  await expect(upload()).rejects.toMatchObject({ name: 'Error', ...failure });
  ground.control.answer('storage-presign', null);
  expect(await imageOf('teachers', teacherId)).toBe(teacher.imagePath);
  expect(stored()).toEqual([teacher.imagePath]);
});

test('who may edit one kind of rows deletes no other files through them', async () => {
  const bankId = await insert('question_banks', { tenant_id: ALPHA, name: 'Algebra' });
  const questionId = await insert('bank_questions', {
    bank_id: bankId,
    position: 1,
    question_type: 'essay',
  });
  // None of these lies in the folder of the teacher or question under test: they name another
  // centre, climb out with `..`, name another row or a bundled picture, or stop at the centre's
  // prefix. A deletion must judge the path that it finds in the row before acting on it.
  const anywhere = [
    `tenants/${BETA}/teachers/${teacherId}/1.png`,
    `tenants/${ALPHA}/../${BETA}/teachers/1/1.png`,
    `tenants/${ALPHA}/teachers/${teacherId}/../../exam-questions/1/1.png`,
    `tenants/${ALPHA}/teachers/${BETA}/1.png`,
    'bundled:teacher-avatars/Male 1.webp',
    `tenants/${ALPHA}`,
  ];
  // The question's own path is added for the teacher only, since deleting it through the question
  // would be legitimate.
  for (const imagePath of [...anywhere, `tenants/${ALPHA}/exam-questions/${questionId}/1.png`]) {
    await host.api.teachers.update(teacherId, { imagePath });
    await host.call('storage.deleteTeacherAvatar', teacherId);
    expect(await imageOf('teachers', teacherId)).toBeNull();
  }
  for (const path of anywhere) {
    await ground.database.query('update bank_questions set image_path = $1', [path]);
    await host.call('storage.deleteQuestionImage', { source: 'bank', questionId });
    expect(await imageOf('bank_questions', questionId)).toBeNull();
  }
  // Every path must be turned down before the control service is asked, so not one request may
  // have left.
  expect(asked('storage-delete')).toEqual([]);
});

test('a page that came as a picture is stored as nothing that a browser would run', async () => {
  // Gives the type under which the storage serves the file, because a browser goes by that and not
  // by the name.
  const typeOf = async (contentType: string) => {
    const file = { fileName: 'x.html', contentType, bytes };
    const { url } = await host.call('storage.uploadTeacherAvatar', { teacherId, ...file });
    return (await fetch(url)).headers.get('content-type');
  };
  expect(await typeOf('text/html')).toBe('application/octet-stream');
  // SVG is treated like HTML, because it can carry scripts too.
  expect(await typeOf('image/svg+xml')).toBe('application/octet-stream');
  expect(await typeOf('image/webp')).toBe('image/webp');
});

test('an image that copies of its question still show stays until the last is gone', async () => {
  const bankId = await insert('question_banks', { tenant_id: ALPHA, name: 'Algebra' });
  const question = (position: number) =>
    insert('bank_questions', { bank_id: bankId, position, question_type: 'essay' });
  const [original, copy] = [await question(1), await question(2)];
  const { imagePath } = await host.call('storage.uploadQuestionImage', {
    source: 'bank',
    questionId: original,
    ...photo,
  });
  expect(imagePath).toMatch(`tenants/${ALPHA}/bank-questions/${original}/`);
  // Makes the second question share the file of the first, as a copied question does.
  await ground.database.query('update bank_questions set image_path = $1 where id = $2', [imagePath, copy]);

  // The first deletion clears only the row, because the copy still points at the file. The second
  // removes the last reference, and the object with it.
  await host.call('storage.deleteQuestionImage', { source: 'bank', questionId: original });
  expect(await imageOf('bank_questions', original)).toBeNull();
  expect(stored()).toEqual([imagePath]);
  await host.call('storage.deleteQuestionImage', { source: 'bank', questionId: copy });
  expect(stored()).toEqual([]);
});

test('a deletion that the service refuses does not fail the operation', async () => {
  await host.call('storage.uploadTeacherAvatar', { teacherId, ...photo });
  // The row is cleared before the file is deleted, so a failure here leaves an unused object but a
  // correct teacher.
  ground.control.answer('storage-delete', { status: 500 });
  expect(await host.call('storage.deleteTeacherAvatar', teacherId)).toMatchObject({ imagePath: null });
  ground.control.answer('storage-delete', null);
  expect(stored()).toHaveLength(1);
});

test('wrong requests are refused before anything is stored', async () => {
  // These rows exist but belong to another centre, so the refusal must come from the check of
  // ownership and not from a failed lookup.
  const foreigner = await insert('teachers', { tenant_id: BETA, name: 'Hany' });
  const foreignBank = await insert('question_banks', { tenant_id: BETA, name: 'Physics' });
  const foreignQuestion = await insert('bank_questions', {
    bank_id: foreignBank,
    position: 1,
    question_type: 'essay',
  });
  const question = { source: 'bank', questionId: foreignQuestion, ...photo };
  // Each row holds the method, its input and the message. `ALPHA` serves as an id that no teacher
  // has. 'constructor' is a name that plain objects inherit, so a lookup that ignores ownership of
  // the property would find something under it.
  const refusals: [string, object, string][] = [
    ['uploadTeacherAvatar', { ...photo }, 'teacherId is required'],
    ['uploadTeacherAvatar', { teacherId }, 'file bytes are required'],
    ['uploadTeacherAvatar', { teacherId, ...photo, bytes: { 0: 1 } }, 'file bytes are required'],
    ['uploadQuestionImage', { ...question, bytes: 'text' }, 'file bytes are required'],
    ['uploadTeacherAvatar', { teacherId: ALPHA, ...photo }, 'Teacher not found'],
    ['uploadTeacherAvatar', { teacherId: foreigner, ...photo }, 'Teacher does not belong to your tenant'],
    ['uploadQuestionImage', question, 'Question bank does not belong to your tenant'],
    ['uploadQuestionImage', { ...question, source: 'exam' }, 'Question not found'],
    ['uploadQuestionImage', { ...question, source: 'constructor' }, 'source must be "exam" or "bank"'],
  ];
  for (const [method, value, message] of refusals)
    await expect(host.call(`storage.${method}`, value)).rejects.toMatchObject({ message });
  expect(asked('storage-presign')).toEqual([]);
});

test('without a public address nothing is stored', async () => {
  // An empty value counts as not configured. The check comes before the upload, so no object is
  // left that nobody could open.
  await host.restart({ env: { R2_PUBLIC_URL: '' } }); // still signed in
  expect(await host.call('storage.getPublicBaseUrl')).toBeNull();
  await expect(host.call('storage.uploadTeacherAvatar', { teacherId, ...photo })).rejects.toMatchObject({
    message: 'R2_PUBLIC_URL not configured in .env',
  });
  expect(stored()).toEqual([]);
});

test('a line of 60 kB/s has the time for the largest photo, and no upload less than a minute', () => {
  // 5 MiB are 5,242,880 bytes, which take about 87 seconds at 60,000 bytes a second. That is more
  // than the minute granted to a single byte, so the timeout has to grow with the size.
  const largest = 5 * 2 ** 20;
  expect(uploadTimeoutMs(largest)).toBeGreaterThan((largest / 60_000) * 1000);
  expect(uploadTimeoutMs(1)).toBe(60_000);
});
