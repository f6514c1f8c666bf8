/*
 * Inserts two centres with fixed ids and one account per role in each. The centres are made one
 * after the other. Within a centre the tenant row is stored first, because the accounts carry its
 * id, and the accounts are then created in parallel.
 */
import { type Database, schema } from '../db/client.ts';
import { createAccount } from './accounts.ts';

export const PASSWORD = 'Passw0rd!';

/**
 * The position of a role here also picks the person's name from the centre's staff list, so
 * moderator, at index 2, gets the third name.
 */
const ROLES = {
  owner: 'super_admin',
  admin: 'admin',
  moderator: 'moderator',
  teacher: 'teacher',
  staff: 'staff',
} as const;

/** Two centres, each with one staff user for each role: owner@alpha.test, admin@alpha.test and so on. */
const CENTRES = [
  {
    id: 'a1a1a1a1-0000-4000-8000-000000000001',
    name: 'Alpha',
    staff: ['محمود عبد العزيز', 'نورهان السيد', 'كريم فتحي', 'هبة مصطفى', 'أحمد شوقي'],
  },
  {
    id: 'b2b2b2b2-0000-4000-8000-000000000002',
    name: 'Beta',
    staff: ['سامح جرجس', 'منى الشاذلي', 'إبراهيم رزق', 'ياسمين حجازي', 'عمرو الدسوقي'],
  },
];

export async function createCentres(db: Database) {
  for (const { id, name, staff } of CENTRES) {
    const slug = name.toLowerCase();
    const address = (user: string) => `${user}@${slug}.test`;
    await db
      .insert(schema.tenants)
      .values({ id, name, slug, ownerEmail: address('owner'), contactPhone: '01001234567' });
    await Promise.all(
      Object.entries(ROLES).map(([user, role], i) =>
        createAccount(db, { email: address(user), password: PASSWORD, name: staff[i], role, tenantId: id }),
      ),
    );
  }
}
