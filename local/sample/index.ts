import { type Database, schema } from '../../db/client.ts';
import { createAccount } from '../stand-ins/accounts.ts';
import { fillCentre } from './centre.ts';
import type { Size } from './context.ts';
import { PASSWORD } from './staff.ts';

export { PASSWORD };

const ROLES = {
  owner: 'super_admin',
  admin: 'admin',
  moderator: 'moderator',
  teacher: 'teacher',
  staff: 'staff',
} as const;

/** The centre that is open for trying things out. */
export const ALPHA = 'a1a1a1a1-0000-4000-8000-000000000001';

/** Its neighbour in the shared database, who must see nothing of it. */
export const BETA = 'b2b2b2b2-0000-4000-8000-000000000002';

/** A centre that has yet to create its first user. */
export const NEW_CENTRE = {
  id: 'c3c3c3c3-0000-4000-8000-000000000003',
  name: 'سنتر النور',
  slug: 'el-nour',
  ownerEmail: 'owner@el-nour.test',
};

/** Two centres, each with one staff user for each role: owner@alpha.test, admin@alpha.test and so on. */
const CENTRES = [
  {
    id: ALPHA,
    name: 'Alpha',
    staff: ['محمود عبد العزيز', 'نورهان السيد', 'كريم فتحي', 'هبة مصطفى', 'أحمد شوقي'],
  },
  {
    id: BETA,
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
    for (const [i, [user, role]] of Object.entries(ROLES).entries()) {
      await createAccount(db, {
        email: address(user),
        password: PASSWORD,
        name: staff[i],
        role,
        tenantId: id,
      });
    }
  }
}

/** What a machine starts with: both centres, one of them at work, and one without users. */
export async function createSample(db: Database, size?: Size) {
  await createCentres(db);
  await db.insert(schema.tenants).values(NEW_CENTRE);
  await fillCentre(db, ALPHA, size);
}
