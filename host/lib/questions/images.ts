import { eq } from 'drizzle-orm';
import { type Database, getDb, schema } from '../../../db/client.ts';
import { deleteObject, discard } from '../control/storage.ts';
import { type Caller, requireTenant } from '../identity/tenant.ts';

const { bankQuestions, examQuestions } = schema;

/** Where the pictures of questions lie. A copy shows that of its original, which may be in the other one. */
export const QUESTION_FOLDERS = { exam: 'exam-questions', bank: 'bank-questions' };

/** Copies of a question share its image: true while any question, of an exam or a bank, still shows it. */
async function imageStillReferenced(db: Database, key: string) {
  const counts = await Promise.all(
    [examQuestions, bankQuestions].map(table => db.$count(table, eq(table.imagePath, key))),
  );
  return counts.some(count => count > 0);
}

/** After the commit that took these questions, or their images, away. Never fails. */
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
