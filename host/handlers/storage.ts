/*
 * Stores and removes the pictures of teachers and of exam and bank questions. An upload finds the
 * row within the caller's centre, puts the object under a new key below that centre's prefix,
 * points the row at it and only then clears away the old file. Copies of a question can share an
 * image, so question files are deleted only once orphaned, whereas a teacher's photo is deleted
 * directly.
 */
import { now } from '../../common/clock.ts';
import { IMAGE_TYPES } from '../../common/images.ts';
import { getDb, schema } from '../../db/client.ts';
import {
  buildPublicUrl,
  deleteObject,
  discard,
  getPublicBaseUrl,
  putObject,
} from '../lib/control/storage.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { deleteOrphanedImages, QUESTION_FOLDERS } from '../lib/questions/images.ts';
import { bankQuestionStore, examQuestionStore, type QuestionStore } from '../lib/questions/store.ts';
import { refused } from '../lib/reasons.ts';
import { register } from '../lib/registry.ts';
import { ownedRows } from '../lib/rows.ts';

const teachers = ownedRows(schema.teachers, 'Teacher');

interface ImageFile {
  fileName: string;
  contentType: string;
  bytes: Uint8Array<ArrayBuffer>;
}

/**
 * Holds what differs between the two kinds of questions, so that one pair of methods serves both.
 * The casts give the two stores a common type.
 */
const SOURCES = {
  exam: {
    permission: 'exams.edit',
    folder: QUESTION_FOLDERS.exam,
    store: examQuestionStore as QuestionStore,
  },
  bank: {
    permission: 'banks.edit',
    folder: QUESTION_FOLDERS.bank,
    store: bankQuestionStore as QuestionStore,
  },
} as const;

interface QuestionRef {
  source: keyof typeof SOURCES;
  questionId: string;
}

/*
 * An old image is deleted after the row has changed. A failure in between leaves an unused file, never a row without
 * its image.
 */
export const storageOperations = {
  async getPublicBaseUrl() {
    // Turns the error for a missing address into null, so that asking for it does not fail.
    try {
      return getPublicBaseUrl();
    } catch {
      return null;
    }
  },

  async uploadTeacherAvatar(ctx: SessionContext, { teacherId, ...file }: ImageFile & { teacherId: string }) {
    await requirePermission(ctx, 'teachers.edit');
    if (!teacherId) throw refused('invalid_value', 'teacherId is required');
    // The declared type does not bind a caller at run time: a plain object such as `{ 0: 1 }` can
    // arrive here.
    if (!(file.bytes instanceof Uint8Array)) throw refused('invalid_value', 'file bytes are required');
    // Refuses a teacher of another centre, and takes the old path before the update overwrites it.
    const { id, tenantId, imagePath: old } = await teachers.find(getDb(), ctx, teacherId);
    const folder = folderOf(id);
    const { key, url } = await storeImage(tenantId, folder, file);
    const teacher = await teachers.update(getDb(), ctx, teacherId, { imagePath: key });
    // Two uploads in the same millisecond with the same ending share a key, and deleting the old
    // one would then remove the new photo. `folder` confines the deletion to this teacher's files,
    // whatever path the row held, and `discard` keeps a failed deletion from failing the upload.
    if (old !== key) await discard('old avatar', () => deleteObject(tenantId, [folder], old));
    return { teacher, url };
  },

  async deleteTeacherAvatar(ctx: SessionContext, teacherId: string) {
    await requirePermission(ctx, 'teachers.edit');
    const { id, tenantId, imagePath } = await teachers.find(getDb(), ctx, teacherId);
    const teacher = await teachers.update(getDb(), ctx, teacherId, { imagePath: null });
    // Needs the path read before the update, since the row now holds null.
    await discard('avatar', () => deleteObject(tenantId, [folderOf(id)], imagePath));
    return teacher;
  },

  async uploadQuestionImage(ctx: SessionContext, { source, questionId, ...file }: ImageFile & QuestionRef) {
    if (!questionId) throw refused('invalid_value', 'questionId is required');
    if (!(file.bytes instanceof Uint8Array)) throw refused('invalid_value', 'file bytes are required');
    // Comes before the permission check, because the right depends on the source.
    const { permission, folder, store } = sourceOf(source);
    await requirePermission(ctx, permission);
    const question = await store.get(getDb(), ctx, questionId);
    if (!question) throw refused('gone', 'Question not found');
    const { key, url } = await storeImage(requireTenant(ctx), `${folder}/${questionId}`, file);
    await store.update(getDb(), question, { imagePath: key });
    // `question` was read before the update and so names the old image, which stays if another
    // question still shows it.
    await deleteOrphanedImages(ctx, [question], 'old question image');
    return { imagePath: key, url };
  },

  async deleteQuestionImage(ctx: SessionContext, { source, questionId }: QuestionRef) {
    const { permission, store } = sourceOf(source);
    await requirePermission(ctx, permission);
    const question = await store.get(getDb(), ctx, questionId);
    // A question that is not found is no error here, as there is no image left to remove.
    if (question) {
      await store.update(getDb(), question, { imagePath: null });
      await deleteOrphanedImages(ctx, [question], 'question image');
    }
    return { ok: true };
  },
};

export function registerStorageHandlers() {
  register('storage', storageOperations, ['getPublicBaseUrl']);
}

const folderOf = (teacherId: string) => `teachers/${teacherId}`;

async function storeImage(tenantId: string, folder: string, { fileName, contentType, bytes }: ImageFile) {
  // `+now()` gives milliseconds, so a replacement normally gets a new key and does not overwrite
  // the old object.
  const key = `tenants/${tenantId}/${folder}/${+now()}.${extensionOf(fileName, contentType)}`;
  const url = buildPublicUrl(key); // throws before the upload if no address is configured
  // Other types are dropped: anybody can open the address, and an HTML page would run its scripts.
  await putObject(key, bytes, IMAGE_TYPES.includes(contentType) ? contentType : undefined);
  return { key, url };
}

function extensionOf(fileName = '', contentType = '') {
  // Without a dot `lastIndexOf` gives -1, so the slice starts at 0 and the whole name is tested:
  // 'photo' passes as an ending, while a name in Arabic letters does not.
  const ending = fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase();
  if (/^[a-z0-9]{2,5}$/.test(ending)) return ending;
  // 'image/jpeg' gives jpg, and a type that is no image gives 'bin'. The pattern admits no slash,
  // so the type cannot add folders to the key.
  const [, subtype] = /^image\/([\w.+-]+)/.exec(contentType) ?? [];
  return subtype?.replace('jpeg', 'jpg') ?? 'bin';
}

function sourceOf(source: QuestionRef['source']) {
  // Inherited names such as 'constructor' would pass an `in` check and then yield something that
  // is no source.
  if (!Object.hasOwn(SOURCES, source)) throw refused('invalid_value', 'source must be "exam" or "bank"');
  return SOURCES[source];
}
