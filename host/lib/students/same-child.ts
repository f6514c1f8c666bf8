import { and, isNull, ne, or, type SQL, sql } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { normalizePhone } from '../../../common/phone.ts';
import { FOLDING, fold } from '../../../common/search.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';
import { mayBeOneName } from './names.ts';

/* Who is the same child: one answer for bookings, approvals, cancellations and imports. */

const { students } = schema;
const ENDING = 8;
/** A number that more children have than this was typed to fill the field: it makes nobody relatives. */
const LARGEST_FAMILY = 20;

export type Identity = Pick<Student, 'fullName'> & Partial<Pick<Student, 'phone' | 'parentPhone' | 'gender'>>;

/**
 * A phone in common, and names that can be one child's. Whose phone it is says nothing: mothers give their own for each
 * of their children, and children get new ones. A child without a name is nobody.
 */
export const isSameChild = (a: Identity, b: Identity) => isSame(compared(a), compared(b));

/**
 * Whom the centre knows of these children: for each, in their order, his rows, the likeliest first. One round trip,
 * however many are asked for.
 */
export async function findKnownStudents(
  db: Database,
  ctx: Caller,
  children: Identity[],
): Promise<Student[][]> {
  const wanted = children.map(compared);
  const candidates = (await readCandidates(db, ctx, wanted)).map(compared);
  const byName = Map.groupBy(candidates, ({ name }) => name);
  const byPhone = new Map<string, Compared<Student>[]>();
  for (const known of candidates) {
    for (const phone of known.phones) byPhone.set(phone, [...(byPhone.get(phone) ?? []), known]);
  }
  const familyOf = ({ phones }: Compared) =>
    phones.map(phone => byPhone.get(phone) ?? []).filter(({ length }) => length <= LARGEST_FAMILY);

  return wanted.map(child => {
    const isHe = (known: Compared) => isSame(known, child);
    const namesakes = (byName.get(child.name) ?? []).filter(isHe);
    const found = namesakes.length ? namesakes : [...new Set(familyOf(child).flat())].filter(isHe);
    // محمد alone may be either of two brothers.
    const isOne = namesakes.length > 0 || found.every(other => found.every(one => isSame(one, other)));
    // A row that went with the centre's other wording comes last. Else the name decides, and then the phones as typed.
    const rank = ({ child: { archivedForVerticalSwitchAt: parkedAt }, name, typed }: Compared<Student>) =>
      (parkedAt ? 1_000 : 0) +
      2 * Math.abs(name.length - child.name.length) +
      (typed === child.typed ? 0 : 1);
    return isOne ? found.sort((one, other) => rank(one) - rank(other)).map(known => known.child) : [];
  });
}

type Compared<Child extends Identity = Identity> = ReturnType<typeof compared<Child>>;

const compared = <Child extends Identity>(child: Child) => ({
  child,
  name: fold(child.fullName ?? ''),
  phones: [...new Set([child.phone, child.parentPhone].map(phone => normalizePhone(phone)))].filter(
    phone => phone !== null,
  ),
  typed: `${child.phone?.trim() ?? ''}\n${child.parentPhone?.trim() ?? ''}`,
});

function isSame(a: Compared, b: Compared) {
  const sameName = a.name === b.name;
  if (!a.name || !b.name) return false;
  // Without a valid phone on either side nothing but the very same words will do.
  if (!a.phones.length && !b.phones.length) return sameName && a.typed === b.typed;
  return a.phones.some(phone => b.phones.includes(phone)) && (sameName || mayShareName(a.child, b.child));
}

/** نور can be the brother and the sister. */
const mayShareName = (a: Identity, b: Identity) =>
  !(a.gender && b.gender && a.gender !== b.gender) && mayBeOneName(a.fullName, b.fullName);

/** The last digits of a phone as it was typed, with or without its country's code. */
export const endingOf = (typed: PgColumn | string | null) =>
  sql`right(regexp_replace(translate(coalesce(${typed}, ''), '٠١٢٣٤٥٦٧٨٩', '0123456789'), '\\D', '', 'g'), ${ENDING})`;

/** All who may share a phone with one of the children, and for those without a phone their namesakes without one. */
function readCandidates(db: Database, ctx: Caller, children: Compared[]) {
  const phones = children.flatMap(child => child.phones);
  const names = children.filter(child => !child.phones.length).map(({ name }) => name);
  const { fullName, phoneNormalized, parentPhoneNormalized } = students;
  const hasNone = and(isNull(phoneNormalized), isNull(parentPhoneNormalized));
  return db
    .select()
    .from(students)
    .where(
      and(
        ofTenant(ctx, students),
        or(
          mayBeAmong('phone', phones),
          mayBeAmong('parentPhone', phones),
          and(hasNone, isAmong(folded(fullName), names)),
        ),
      ),
    )
    .orderBy(students.createdAt, students.id);
}

/**
 * Whether a student's phone can be one of the normalised ones. Older rows hold it as typed only, even where the other
 * phone was edited since: no index serves those, and a centre may have thousands.
 */
export function mayBeAmong(field: 'phone' | 'parentPhone', phones: string[]) {
  const [typed, normalized] = [students[field], students[`${field}Normalized`]];
  const endings = phones.map(phone => phone.slice(-ENDING));
  return or(
    isAmong(normalized, phones),
    and(isNull(normalized), ne(typed, ''), isAmong(endingOf(typed), endings)),
  );
}

/** One parameter, for thousands of children. Asked about none, the database doesn't read the column either. */
const isAmong = (column: PgColumn | SQL, wanted: string[]) =>
  wanted.length ? sql`${column} = any(${sql.param(wanted)}::text[])` : sql`false`;

const folded = (text: PgColumn) =>
  sql`regexp_replace(translate(lower(${text}), ${FOLDING.from}, ${FOLDING.to}), ${FOLDING.dropped}, '', 'g')`;
