/*
 * Creates accounts with a password and checks or changes that password. A user's row holds no
 * password; a separate credential row does, as salt and scrypt hash, and all functions here reach
 * it by the same condition or create it.
 */
import { randomBytes, randomUUID, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { and, eq } from 'drizzle-orm';
import { type Database, schema } from '../../db/client.ts';
import type { User } from '../../db/schema/auth.ts';

const { account, user } = schema;
const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);

export async function createAccount(
  db: Database,
  { password, ...values }: Omit<typeof user.$inferInsert, 'id'> & { password: string },
) {
  const id = randomUUID();
  // Hashing is slow on purpose, so it is done before the transaction opens.
  const hash = await hashPassword(password);
  // Both rows or neither: a user without a credential row couldn't sign in.
  return db.transaction(async db => {
    const [created] = await db
      .insert(user)
      .values({ ...values, id })
      .returning();
    await db
      .insert(account)
      .values({ id: randomUUID(), accountId: id, providerId: 'credential', userId: id, password: hash });
    return created as User;
  });
}

export async function changePassword(db: Database, userId: string, password: string) {
  await db
    .update(account)
    .set({ password: await hashPassword(password), updatedAt: new Date() })
    .where(passwordOf(userId));
}

export async function isPasswordOf(db: Database, userId: string, password: string) {
  const [credential] = await db.select().from(account).where(passwordOf(userId));
  // A user without a password gets two empty parts, which the length check below turns into
  // `false`.
  const [salt = '', hash = ''] = credential?.password?.split(':') ?? [];
  const expected = Buffer.from(hash, 'hex');
  // `timingSafeEqual` throws on different lengths; both sides have 32 bytes for hashes made here.
  return expected.length > 0 && timingSafeEqual(expected, await digest(password, Buffer.from(salt, 'hex')));
}

const passwordOf = (userId: string) => and(eq(account.userId, userId), eq(account.providerId, 'credential'));

async function hashPassword(password: string) {
  const salt = randomBytes(16);
  return `${salt.toString('hex')}:${(await digest(password, salt)).toString('hex')}`;
}

/**
 * These parameters aren't stored with the hash, so changing them makes every existing password
 * fail.
 */
const digest = (password: string, salt: Buffer) => derive(password, salt, 32, { N: 2 ** 14 });
