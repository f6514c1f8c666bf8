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

/** The centre that `npm start` opens. */
export const ALPHA = 'a1a1a1a1-0000-4000-8000-000000000001';

/** Another centre in the same database, to check that neither sees the other's data. */
export const BETA = 'b2b2b2b2-0000-4000-8000-000000000002';

/** A centre without users. */
export const NEW_CENTRE = {
  id: 'c3c3c3c3-0000-4000-8000-000000000003',
  name: 'سنتر النور',
  slug: 'el-nour',
  ownerEmail: 'owner@el-nour.test',
};

/** Each has one user for each role: owner@alpha.test, admin@alpha.test and so on. */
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

/** Only the centre Alpha has data. */
export async function createSample(db: Database, size?: Size) {
  await createCentres(db);
  await db.insert(schema.tenants).values(NEW_CENTRE);
  await fillCentre(db, ALPHA, size);
}
