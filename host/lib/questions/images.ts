import { eq } from 'drizzle-orm';
import { type Database, getDb, schema } from '../../../db/client.ts';
import { deleteObject, discard } from '../control/storage.ts';
import { type Caller, requireTenant } from '../identity/tenant.ts';

const { bankQuestions, examQuestions } = schema;

/** A copied question keeps its original's image, which can be in the other folder. */
export const QUESTION_FOLDERS = { exam: 'exam-questions', bank: 'bank-questions' };

/** Copies of a question share its image. */
async function imageStillReferenced(db: Database, key: string) {
  const counts = await Promise.all(
    [examQuestions, bankQuestions].map(table => db.$count(table, eq(table.imagePath, key))),
  );
  return counts.some(count => count > 0);
}

/** Call it after the commit that removed these questions or their images. Never throws. */
export async function deleteOrphanedImages(
  ctx: Caller,
  former: readonly { imagePath: string | null }[],
  what = 'orphaned question image',
) {
  for (const key of new Set(former.flatMap(({ imagePath }) => imagePath || []))) {
    await discard(what, async () => {
      if (await imageStillReferenced(getDb(), key)) return;
      await deleteObject(requireTenant(ctx), Object.values(QUESTION_FOLDERS), key);
    });
  }
}
