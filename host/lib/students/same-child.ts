import { and, or, sql } from 'drizzle-orm';
import type { PgColumn } from 'drizzle-orm/pg-core';
import { normalizePhone } from '../../../common/phone.ts';
import { fold } from '../../../common/search.ts';
import { type Database, schema } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import type { Caller } from '../identity/tenant.ts';
import { ofTenant } from '../rows.ts';

/* Who is the same child: one answer for bookings, approvals, cancellations and imports. */

const { students } = schema;

export type Identity = Pick<Student, 'fullName'> & Partial<Pick<Student, 'phone' | 'parentPhone'>>;

/** One who is known by his phone alone may be somebody else who uses it. */
export type KnownStudent = { student: Student; byName: boolean };

/** The same name with the same phones, however they are written. A child without a name is nobody. */
export const isSameChild = (a: Identity, b: Identity) => isSame(compared(a), compared(b));

/**
 * Whom the centre knows of these children: for each, in their order, his rows, the likeliest first. He is known by
 * name and phones, else by a phone of his own that no other student has. One round trip, however many are asked for.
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
      const asTyped = same.filter(({ typed }) => typed === child.typed);
      return [...new Set([...asTyped, ...same])].map(({ child: student }) => ({ student, byName: true }));
    }
    const [holder, another] = (child.phone && byPhone.get(child.phone)) || [];
    const isOwnPhone = holder && !another && !holder.sharesPhone && !child.sharesPhone;
    return isOwnPhone ? [{ student: holder.child, byName: false }] : [];
  });
}

type Compared = Omit<ReturnType<typeof compared>, 'child'>;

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

/** All who share a phone with one of the children; for those without a phone, all of the same name. */
function readCandidates(db: Database, ctx: Caller, children: ReturnType<typeof compared>[]) {
  const phones = children.flatMap(({ phone, parentPhone }) => [phone, parentPhone]).filter(Boolean);
  const names = children
    .filter(({ phone, parentPhone }) => !phone && !parentPhone)
    .map(({ child }) => child.fullName);
  // One parameter each, for thousands of children.
  const isAmong = (column: PgColumn) => sql`${column} = any(${sql.param(phones)}::text[])`;
  const isNamed = sql`lower(${students.fullName}) in (select lower(name) from unnest(${sql.param(names)}::text[]) name)`;
  return db
    .select()
    .from(students)
    .where(
      and(
        ofTenant(ctx, students),
        or(
          isAmong(students.phoneNormalized),
          isAmong(students.parentPhoneNormalized),
          names.length ? isNamed : undefined, // no index serves it
        ),
      ),
    )
    .orderBy(students.createdAt, students.id);
}
