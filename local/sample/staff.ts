import { schema } from '../../db/client.ts';
import { createAccount } from '../stand-ins/accounts.ts';
import type { Sample } from './context.ts';

/** Of all users in the sample. */
export const PASSWORD = 'Passw0rd!';

/** Two more users: one for the second branch only, and one whose account is disabled. */
export async function addStaff({ db, tenantId, rows }: Sample) {
  const second = rows(schema.branches).find(({ isDefault }) => !isDefault);
  for (const account of [
    { email: 'dokki@alpha.test', name: 'سلمى عادل', branchId: second?.id },
    { email: 'former@alpha.test', name: 'مصطفى الجندي', isActive: false },
  ]) {
    await createAccount(db, { ...account, password: PASSWORD, role: 'staff', tenantId });
  }
}
