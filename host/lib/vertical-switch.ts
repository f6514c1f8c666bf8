/*
 * Works out what a switch would hide and show for a tenant, applies the limits and carries it out.
 * In one transaction the order is `lockForVerticalSwitch`, `assertMaySwitch`,
 * `performVerticalSwitch`, and the eligibility from the first goes to the other two.
 * `getVerticalSwitchEligibility` alone takes no lock, so its answer can be outdated by the time of
 * a switch.
 */
import { and, eq, isNotNull, isNull, sql } from 'drizzle-orm';
import { now } from '../../common/clock.ts';
import { DAY_MS } from '../../common/day.ts';
import { type Database, schema } from '../../db/client.ts';
import type { Tenant, Vertical } from '../../db/schema/tenancy.ts';
import { codedError, refused } from './reasons.ts';

/*
 * School and university have separate data. A switch hides the visible rows, by a timestamp in
 * `archivedForVerticalSwitchAt`, and shows those that the last switch hid. It deletes nothing.
 */

const { groups, products, students, subjects, teachers, tenants } = schema;

/**
 * The keys also name the counts in `archivePreview` and `restoreCounts`, and the free window
 * depends on `students`. A table added here is counted and switched too, so it needs `tenantId`
 * and the timestamp column.
 */
const archiveTables = { students, groups, subjects, teachers, products };
type ArchiveTable = (typeof archiveTables)[keyof typeof archiveTables];

const FREE_WINDOW_MS = 7 * DAY_MS;
const FREE_STUDENT_THRESHOLD = 5;
const COOLDOWN_MS = 30 * DAY_MS;

export type Eligibility = Awaited<ReturnType<typeof getVerticalSwitchEligibility>>;

export const isVertical = (text: string): text is Vertical => text === 'school' || text === 'academic';

/** What a switch would do now, and which limits apply to it. */
export async function getVerticalSwitchEligibility(db: Database, tenantId: string) {
  // Counts visible rows with `isNull` and hidden ones with `isNotNull`. They become subqueries of
  // the select below, so all counts come from the same snapshot.
  const countRows = (stamp: typeof isNull) =>
    perTable(table =>
      db.$count(table, and(eq(table.tenantId, tenantId), stamp(table.archivedForVerticalSwitchAt))),
    );
  const [found] = await db
    .select({ tenant: tenants, archivePreview: countRows(isNull), restoreCounts: countRows(isNotNull) })
    .from(tenants)
    .where(eq(tenants.id, tenantId));
  if (!found) throw refused('no_tenant', 'Tenant not found');

  const { tenant, archivePreview, restoreCounts } = found;
  return {
    current: tenant.vertical,
    unlimited: tenant.verticalUnlimitedSwitching,
    ...freeWindowOf(tenant, archivePreview.students),
    ...cooldownOf(tenant),
    archivePreview,
    restoreCounts,
    restoreAvailable: Object.values(restoreCounts).some(count => count > 0),
    verticalChangedCount: tenant.verticalChangedCount,
  };
}

function perTable<T>(of: (table: ArchiveTable) => T) {
  const entries = Object.entries(archiveTables).map(([label, table]) => [label, of(table)]);
  return Object.fromEntries(entries) as Record<keyof typeof archiveTables, T>;
}

function freeWindowOf({ createdAt }: Tenant, activeStudentCount: number) {
  const age = +now() - +createdAt;
  // Both limits are exclusive: after exactly 7 days, a tenant with 4 visible students is free as
  // `few_students`, and one with 5 isn't free.
  const reason =
    age < FREE_WINDOW_MS ? 'new_tenant' : activeStudentCount < FREE_STUDENT_THRESHOLD ? 'few_students' : null;
  return {
    freeWindow: reason !== null,
    freeWindowReason: reason,
    daysSinceCreated: Math.floor(age / DAY_MS),
    activeStudentCount,
  } as const;
}

function cooldownOf({ verticalChangedAt }: Tenant) {
  const end = verticalChangedAt && new Date(verticalChangedAt.getTime() + COOLDOWN_MS);
  // Days are rounded up below: 28.5 days after a switch, 1.5 are left and 2 are reported, so an
  // active cooldown never reads 0.
  const left = end ? Math.max(0, +end - +now()) : 0;
  return {
    cooldownActive: left > 0,
    cooldownEndsAt: end?.toISOString() ?? null,
    cooldownDaysLeft: Math.ceil(left / DAY_MS),
  };
}

/** Waits for a switch by another user: two at once would cancel each other. */
export async function lockForVerticalSwitch(transaction: Database, tenantId: string) {
  // Held until the transaction ends. It blocks another switch, but not inserts whose foreign key
  // refers to this tenant. The eligibility is read in a later statement, so that at PostgreSQL's
  // default isolation level it includes what the other switch committed.
  await transaction
    .select({ id: tenants.id })
    .from(tenants)
    .where(eq(tenants.id, tenantId))
    .for('no key update');
  return getVerticalSwitchEligibility(transaction, tenantId);
}

/** The dialog checks what was typed, since the phrase depends on the language. Here any text is enough. */
export function assertMaySwitch(eligibility: Eligibility, confirmationText: string) {
  const { unlimited, freeWindow, cooldownActive, cooldownEndsAt, cooldownDaysLeft: daysLeft } = eligibility;
  if (unlimited) return;
  if (!freeWindow && !confirmationText)
    throw codedError('CONFIRMATION_REQUIRED', 'Confirmation text is required.');
  // A free window waives the text, but not a cooldown that is still running.
  if (cooldownActive) {
    const message = `Switching is locked until ${cooldownEndsAt}. Try again in ${daysLeft} day(s).`;
    throw codedError('VERTICAL_COOLDOWN_ACTIVE', message, { cooldownEndsAt, daysLeft });
  }
}

interface Switch {
  tenantId: string;
  /** From `lockForVerticalSwitch` in the same transaction. */
  eligibility: Eligibility;
  newVertical: Vertical;
}

export async function performVerticalSwitch(
  transaction: Database,
  { tenantId, eligibility, newVertical }: Switch,
) {
  const switchedAt = now();
  const cooldownStarted = !eligibility.unlimited && !eligibility.freeWindow;

  let archived = 0;
  let restored = 0;
  // For an unlimited tenant no rows change and both counts stay 0.
  for (const table of eligibility.unlimited ? [] : Object.values(archiveTables)) {
    const traded = await tradeStamps(transaction, table, tenantId, switchedAt);
    archived += traded.archived;
    restored += traded.restored;
  }

  // A switch that starts no cooldown also clears an earlier timestamp. The count can be raised
  // from the value read before, because the tenant's row is still locked.
  await transaction
    .update(tenants)
    .set({
      vertical: newVertical,
      verticalChangedAt: cooldownStarted ? switchedAt : null,
      verticalChangedCount: eligibility.verticalChangedCount + 1,
      updatedAt: switchedAt,
    })
    .where(eq(tenants.id, tenantId));
  return { archived, restored, cooldownStarted };
}

/** Hides and shows in one statement, so that a row that was just shown isn't hidden again. */
async function tradeStamps(db: Database, table: ArchiveTable, tenantId: string, switchedAt: Date) {
  // Unqualified, since PostgreSQL accepts no table name before the column that `set` assigns.
  const stamp = sql.identifier('archived_for_vertical_switch_at');
  // `returning` gives the new values: a timestamp for a row just hidden, null for one just shown.
  // With 3 visible and 2 hidden rows, the column's count is 3, and 5 - 3 = 2 were restored.
  const { rows } = await db.execute<{ archived: number; restored: number }>(sql`
    with traded as (
      update ${table} set ${stamp} = case when ${stamp} is null then ${switchedAt}::timestamptz end
      where ${eq(table.tenantId, tenantId)}
      returning ${stamp})
    select count(${stamp})::int as archived, (count(*) - count(${stamp}))::int as restored from traded`);
  return rows[0] ?? { archived: 0, restored: 0 };
}
