import { and, isNull, or, type SQL, sql } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { normalizePhone } from '../../../common/phone.ts';
import { fold } from '../../../common/search.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';
import { shareFirstName } from './first-names.ts';

/* Who is the same child: one answer for bookings, approvals, cancellations and imports. */

const { students } = schema;
const ENDING = 8;

export type Identity = Pick<Student, 'fullName'> & Partial<Pick<Student, 'phone' | 'parentPhone' | 'gender'>>;

/** One who is known by his phone alone may be somebody else who uses it. */
export type KnownStudent = { student: Student; byName: boolean };

/** The same name with the same phones, however they are written. A child without a name is nobody. */
export const isSameChild = (a: Identity, b: Identity) => isSame(compared(a), compared(b));

/**
 * Whom the centre knows of these children: for each, in their order, his rows, the likeliest first. He is known by
 * name and phones, else by a phone of his own, unless the record is a brother's or sister's. One round trip, however
 * many are asked for.
 */
export async function findKnownStudents(db: Database, ctx: Caller, children: Identity[]) {
  const wanted = children.map(compared);
  const named = (await readCandidates(db, ctx, wanted)).map(compared).filter(({ name }) => name);
  const byName = Map.groupBy(named, ({ name }) => name);
  const byPhone = Map.groupBy(named, ({ phone }) => phone);

  return wanted.map((child): KnownStudent[] => {
    if (!child.name) return [];
    const same = (byName.get(child.name) ?? []).filter(known => isSame(known, child));
    if (same.length) {
      // A row that went with the centre's other wording comes last, and one with the phones as typed first.
      const rank = ({ child: { archivedForVerticalSwitchAt: parkedAt }, typed }: (typeof same)[number]) =>
        (parkedAt ? 2 : 0) + (typed === child.typed ? 0 : 1);
      return same
        .sort((one, other) => rank(one) - rank(other))
        .map(({ child: student }) => ({ student, byName: true }));
    }
    const holders = child.sharesPhone ? [] : (child.phone && byPhone.get(child.phone)) || [];
    const his = holders.filter(holder => mayHavePhoneOf(holder, child, holders.length > 1));
    return his.length === 1 ? his.map(({ child: student }) => ({ student, byName: false })) : [];
  });
}

type Compared = ReturnType<typeof compared<Identity>>;

function compared<Child extends Identity>(child: Child) {
  const [phone, parentPhone] = [normalizePhone(child.phone), normalizePhone(child.parentPhone)];
  const typed = [child.phone?.trim() ?? '', child.parentPhone?.trim() ?? ''];
  return {
    child,
    name: fold(child.fullName ?? ''),
    phone,
    parentPhone,
    /** A number that is none counts as the text that it is. */
    own: phone ?? typed[0],
    household: parentPhone ?? typed[1],
    /** Families give the parent's phone as the child's own too: it says nothing of which child it is. */
    sharesPhone: phone !== null && phone === parentPhone,
    typed: typed.join('\n'),
  };
}

/** Where a phone is the family's, one in common is enough. */
function isSame(a: Compared, b: Compared) {
  const [sameOwn, sameHousehold] = [a.own === b.own, a.household === b.household];
  const samePhones = a.sharesPhone || b.sharesPhone ? sameOwn || sameHousehold : sameOwn && sameHousehold;
  return a.name !== '' && a.name === b.name && samePhones;
}

/** A mother gives her own number for each of her children. Where it is known to be shared, the name must say who it is. */
function mayHavePhoneOf(known: Compared, child: Compared, isShared: boolean) {
  const [his, asked] = [known.child, child.child];
  if (known.sharesPhone || (his.gender && asked.gender && his.gender !== asked.gender)) return false;
  const sameName = shareFirstName(his.fullName, asked.fullName);
  return isShared ? sameName === true && known.household === child.household : sameName !== false;
}

/** The last digits of a phone as it was typed, with or without its country's code. */
export const endingOf = (typed: PgColumn | string | null) =>
  sql`right(regexp_replace(translate(coalesce(${typed}, ''), '٠١٢٣٤٥٦٧٨٩', '0123456789'), '\\D', '', 'g'), ${ENDING})`;

/**
 * All who share a phone with one of the children, and for those without a phone all who have none. Older rows hold
 * their phones as typed only: no index serves those, and a centre may have thousands.
 */
function readCandidates(db: Database, ctx: Caller, children: Compared[]) {
  const phones = children
    .flatMap(({ phone, parentPhone }) => [phone, parentPhone])
    .filter(phone => phone !== null);
  const lacksPhones = children.some(({ phone, parentPhone }) => !phone && !parentPhone);
  // One parameter each, for thousands of children.
  const isAmong = (column: PgColumn | SQL, wanted: string[]) =>
    sql`${column} = any(${sql.param(wanted)}::text[])`;
  const endings = phones.map(phone => phone.slice(-ENDING));
  const { phone, parentPhone, phoneNormalized, parentPhoneNormalized } = students;
  const endsAlike = or(isAmong(endingOf(phone), endings), isAmong(endingOf(parentPhone), endings));
  return db
    .select()
    .from(students)
    .where(
      and(
        ofTenant(ctx, students),
        or(
          isAmong(phoneNormalized, phones),
          isAmong(parentPhoneNormalized, phones),
          and(isNull(phoneNormalized), isNull(parentPhoneNormalized), lacksPhones ? undefined : endsAlike),
        ),
      ),
    )
    .orderBy(students.createdAt, students.id);
}
