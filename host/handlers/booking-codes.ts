import { and, getTableColumns, inArray } from 'drizzle-orm';
import { getDb, schema } from '../../db/client.ts';
import type { BookingCode } from '../../db/schema/index.ts';
import { hasUsableCode } from '../lib/booking/prepaid-code.ts';
import { branchOfGroup } from '../lib/branches.ts';
import { requirePermission } from '../lib/identity/permissions.ts';
import type { SessionContext } from '../lib/identity/session.ts';
import { requireTenant } from '../lib/identity/tenant.ts';
import { invalidValue } from '../lib/input.ts';
import { keepLongList } from '../lib/kept-lists.ts';
import { register } from '../lib/registry.ts';
import { assertOwnReferences, fieldsOf, ofTenant, ownedRows, referredBy } from '../lib/rows.ts';
import { together } from '../lib/together.ts';

const { bookingCodes, branches, groups, semesters, subjects, teachers } = schema;
const rows = ownedRows(bookingCodes, 'Booking code');

const FIELDS = ['code', 'groupId', 'maxUses', 'status', 'expiresAt'] as const;
export type BookingCodeInput = Pick<BookingCode, 'code'> &
  Partial<Pick<BookingCode, 'groupId' | 'maxUses' | 'status'>> & { expiresAt?: string | null };
export type ListedBookingCode = Awaited<ReturnType<typeof bookingCodeOperations.list>>[number];

export const bookingCodeOperations = {
  /** Needs a permission, since an unused code is worth money. */
  async list(ctx: SessionContext) {
    await requirePermission(ctx, 'booking_codes.view');
    const [codes, groupsById] = await together(
      () =>
        keepLongList(ctx, 'booking codes', {
          table: bookingCodes,
          columns: getTableColumns(bookingCodes),
          newest: ['createdAt'],
          tieBy: 'code',
        }),
      () => readGroups(ctx),
    );
    return codes.map(code => ({
      ...code,
      ...(groupsById.get(code.groupId ?? '') ?? { group: null, subject: null, teacher: null }),
    }));
  },

  /** Needs no permission: it tells staff why families can't book, without showing codes. */
  anyUsable: (ctx: SessionContext) => hasUsableCode(getDb(), ctx),

  async create(ctx: SessionContext, input: BookingCodeInput) {
    await requirePermission(ctx, 'booking_codes.create');
    const [code] = await insertCodes(ctx, [input]);
    return code as BookingCode;
  },

  async createBulk(ctx: SessionContext, { codes }: { codes: BookingCodeInput[] }) {
    await requirePermission(ctx, 'booking_codes.create');
    return insertCodes(ctx, codes ?? []);
  },

  async disable(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'booking_codes.delete');
    return rows.update(getDb(), ctx, id, { status: 'disabled' });
  },

  async delete(ctx: SessionContext, id: string) {
    await requirePermission(ctx, 'booking_codes.delete');
    await rows.remove(getDb(), ctx, id);
    return { ok: true };
  },

  async deleteMany(ctx: SessionContext, ids: string[]) {
    await requirePermission(ctx, 'booking_codes.delete');
    if (!Array.isArray(ids ?? [])) throw invalidValue('ids must be a list');
    if (ids?.length) {
      await getDb()
        .delete(bookingCodes)
        .where(and(ofTenant(ctx, bookingCodes), inArray(bookingCodes.id, ids)));
    }
    return { ok: true, count: ids?.length ?? 0 };
  },
};

export function registerBookingCodesHandlers() {
  register('bookingCodes', bookingCodeOperations);
}

/** Loaded apart, since hundreds of codes share a group. */
async function readGroups(ctx: SessionContext) {
  const found = await getDb()
    .select({
      group: { id: groups.id, name: groups.name, branch: branches.name, semester: semesters.name },
      subject: { id: subjects.id, name: subjects.name },
      teacher: { id: teachers.id, name: teachers.name },
    })
    .from(groups)
    .leftJoin(subjects, referredBy(ctx, subjects, groups.subjectId))
    .leftJoin(teachers, referredBy(ctx, teachers, groups.teacherId))
    .leftJoin(semesters, referredBy(ctx, semesters, groups.semesterId))
    .leftJoin(branches, branchOfGroup(getDb(), ctx))
    .where(ofTenant(ctx, groups));
  return new Map(found.map(names => [names.group.id, names]));
}

/** One statement, so that all codes are stored or none. */
async function insertCodes(ctx: SessionContext, inputs: BookingCodeInput[]): Promise<BookingCode[]> {
  const tenantId = requireTenant(ctx);
  if (inputs.length === 0) return [];
  const values = inputs.map(input => {
    const { code, groupId, maxUses, status, expiresAt } = fieldsOf(input, FIELDS);
    return {
      tenantId,
      code,
      groupId: groupId || null,
      maxUses: Number(maxUses ?? 1),
      status: status ?? 'active',
      expiresAt: expiresAt ? new Date(expiresAt) : null,
    };
  });
  await assertOwnReferences(getDb(), ctx, { Group: [groups, values.map(({ groupId }) => groupId)] });
  return getDb().insert(bookingCodes).values(values).returning();
}
