import { normalizeEmail } from '../../../common/email.ts';
import { fold } from '../../../common/search.ts';
import type { Teacher } from '../../../db/schema/index.ts';
import { api } from '../../shell/data/api.ts';

/** Whatever their role is now. The owner's doesn't count, since it can't be disabled. */
async function listOpenAccounts() {
  const users = await api.users.list();
  return users.filter(user => user.isActive && user.role !== 'super_admin');
}

export async function hasOpenAccountAt(email: string) {
  const accounts = await listOpenAccounts();
  return accounts.some(account => account.email === normalizeEmail(email));
}

/**
 * An account keeps the address to which its teacher was invited. So a teacher's account with his name is his too,
 * unless it has the address of a colleague.
 */
export async function hasOpenAccount({ name, email }: Teacher) {
  const [accounts, teachers] = await Promise.all([listOpenAccounts(), api.teachers.list()]);
  const addresses = teachers.map(teacher => normalizeEmail(teacher.email));
  return accounts.some(
    account =>
      account.email === normalizeEmail(email) ||
      (account.role === 'teacher' &&
        fold(account.name ?? '') === fold(name) &&
        !addresses.includes(account.email)),
  );
}
