import { and, eq, getTableColumns } from 'drizzle-orm';
import { isIsoDate, isTime } from '../../../common/schedule.ts';
import { type Database, schema } from '../../../db/client.ts';
import { refused } from '../reasons.ts';

const { groups, semesters } = schema;

/** Lessons have no table. They are identified by their group and their time in the weekly schedule. */
export interface LessonSlot {
  groupId: string;
  originalDate: string;
  originalStartTime: string;
  originalEndTime?: string | null;
}

export type CheckedSlot = ReturnType<typeof readSlot>;

export function readSlot(tenantId: string, input: LessonSlot) {
  const { groupId, originalDate, originalStartTime, originalEndTime } = input;
  assertGroupId(groupId);
  assertIsoDate(originalDate, 'originalDate');
  assertHHmm(originalStartTime, 'originalStartTime');
  if (originalEndTime) assertHHmm(originalEndTime, 'originalEndTime');
  return { tenantId, groupId, originalDate, originalStartTime, originalEndTime: originalEndTime || null };
}

function assertGroupId(groupId: unknown) {
  if (!groupId) throw refused('invalid_value', 'groupId is required');
}

export function assertIsoDate(value: unknown, field: string) {
  if (typeof value !== 'string' || !isIsoDate(value))
    throw refused('invalid_value', `${field} must be a 'YYYY-MM-DD' string`);
}

export function assertHHmm(value: unknown, field: string) {
  if (typeof value !== 'string' || !isTime(value))
    throw refused('invalid_value', `${field} must be 'HH:mm' (24h)`);
}

export async function loadGroupForOverride(db: Database, tenantId: string, groupId: string) {
  assertGroupId(groupId);
  const { startDate, endDate } = semesters;
  const [group] = await db
    .select({ ...getTableColumns(groups), semester: { startDate, endDate } })
    .from(groups)
    .leftJoin(semesters, and(eq(semesters.id, groups.semesterId), eq(semesters.tenantId, tenantId)))
    .where(eq(groups.id, groupId));
  if (!group) throw refused('gone', 'Group not found');
  if (group.tenantId !== tenantId) throw refused('gone', 'Group does not belong to this tenant');
  return group;
}
