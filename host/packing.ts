/*
 * Turns the argument list of a call into the single value that travels in its request.
 * `packArguments` applies the rule found for a group and method, and `takesRecord` tells the
 * receiving server whether that rule always yields a record. Both look in the same table, so
 * changing a rule changes what is sent and what is expected together.
 */
import type { ApprovalAnswers } from './lib/booking/approval.ts';
import type { WithSeats } from './lib/enrolment/seats.ts';
import type { AsShown } from './lib/rows.ts';

/**
 * How a method's arguments become the one value of its request:
 * - a list of names makes a record of them;
 * - `{}` is sent if there is no argument;
 * - a function returns the value.
 */
export type Rule = readonly string[] | Record<string, never> | ((...args: never[]) => unknown);

/** Methods that aren't listed send their one argument as it is. */
export const PACKING = {
  activity: { list: {}, listRecent: {} },
  attendance: { addCheckin: ['sessionId', 'studentId', 'method'], removeCheckin: ['sessionId', 'studentId'] },
  auth: { forgetPassword: ['email', 'locale'], resetPassword: ['token', 'newPassword'] },
  bankQuestions: {
    create: ['bankId', 'question'],
    bulkCreate: ['bankId', 'questions'],
    update: ['id', 'patch'],
    reorder: ['bankId', 'orderedIds'],
  },
  bookingCodes: { createBulk: ['codes'] },
  bookingOtp: { request: ['email', 'locale'], verify: ['otpId', 'code'] },
  bookingRequests: {
    list: {},
    // `get('b1')` sends the bare id, and `get('b1', { proof: false })` sends `{ id: 'b1', proof:
    // false }`. As the shape varies, such methods need a function, for which `takesRecord` is
    // false.
    get: (id: string, options?: { proof?: false }) => (options ? { id, ...options } : id),
    getByCancelToken: ['token'],
    // The answers are spread beside the id and the note, so a handler finds them at the top level.
    // Without answers the spread adds nothing.
    approve: (id: string, note?: string | null, answers?: ApprovalAnswers) => ({ id, note, ...answers }),
    reject: ['id', 'note', 'seen'],
    cancel: {},
    updatePayment: ['id', 'status', 'note', 'seen', 'transfer'],
  },
  branches: { list: {}, update: ['id', 'patch'] },
  commissions: { listAudit: {} },
  exams: {
    list: {},
    update: ['id', 'patch', 'seen'],
    addQuestion: ['examId', 'question'],
    updateQuestion: ['questionId', 'patch', 'seen'],
    deleteQuestion: (id: string, seen?: object) => (seen ? { id, seen } : id),
    reorderQuestions: ['examId', 'orderedIds'],
    gradeEssays: ['attemptId', 'grades', 'seen'],
    resetAttempt: (id: string, seen?: object) => (seen ? { id, seen } : id),
    addQuestionsFromBank: ['examId', 'bankQuestionIds'],
  },
  grades: { update: ['id', 'patch'] },
  groups: {
    list: {},
    listArchived: {},
    listAll: {},
    update: ['id', 'patch'],
    sendMeetingLinkNow: ['id', 'lesson'],
  },
  inventory: { listProducts: {}, updateProduct: ['id', 'patch'], listSales: {}, salesSummary: {} },
  lessons: { listOverrides: {}, revertOverride: ['overrideId', 'reason'] },
  memberships: { listTiers: {}, revenueSummary: {} },
  notifications: { list: {}, listRecent: {} },
  permissions: { saveRolePermissions: ['role', 'permissionKeys'] },
  questionBanks: { update: ['id', 'patch'] },
  reports: { overview: {}, bySubject: {}, byTeacher: {}, byGroup: {} },
  semesters: { update: ['id', 'patch'] },
  settings: { sendSmtpTest: ['to'], sendWhatsAppTest: ['to'] },
  shell: { openExternal: ['url'] },
  students: {
    list: {},
    search: (query?: string, only?: AsShown & WithSeats) => (only ? { query, ...only } : query),
    update: ['id', 'patch'],
    // `{ force: false }` is treated like no options: only the id is sent.
    delete: (id: string, options?: { force?: boolean }) => (options?.force ? { id, force: true } : id),
    checkDuplicate: {},
  },
  subjects: { update: ['id', 'patch', 'teacherIds'], setStatus: ['id', 'status'] },
  subscriptions: { updateStatus: ['id', 'status', 'seen', 'alsoIn'] },
  teachers: {
    update: ['id', 'patch'],
    sendDashboardInvite: ['id', 'locale'],
    backfillDashboardAccess: ['locale', 'onlyActive'],
  },
  tenants: { updateSlug: ['slug'] },
  updates: { check: {} },
  users: { updateRole: ['id', 'role'], setActive: ['id', 'isActive'], setBranch: ['id', 'branchId'] },
} as const satisfies Record<string, Record<string, Rule>>;

/**
 * The cast lets any strings be looked up. An unknown group or method gives undefined, not an
 * error.
 */
const ruleOf = (group: string, method: string) =>
  (PACKING as Record<string, Record<string, Rule>>)[group]?.[method];

/** Whether the value of this operation's requests is always a record. */
export function takesRecord(operation: string) {
  const [group = '', method = ''] = operation.split('.');
  // Lists and `{}` are both of type 'object'. So `grades.update` gives true, while
  // `students.delete`, a function, and an unlisted method give false.
  return typeof ruleOf(group, method) === 'object';
}

export function packArguments(group: string, method: string, args: unknown[]): unknown {
  const rule = ruleOf(group, method);
  if (!rule) return args[0];
  if (typeof rule === 'function') return rule(...(args as never[]));
  // Functions and lists are dealt with separately, so this is the `{}` rule. It replaces null as
  // well as a missing argument.
  if (!Array.isArray(rule)) return args[0] ?? {};
  // Names match arguments by position, so their order is part of the rule. An undefined argument
  // leaves its name out, but null is kept: `reject('r1', undefined, seen)` on `bookingRequests`
  // sends `{ id: 'r1', seen }`.
  return Object.fromEntries(
    rule.map((name, i) => [name, args[i]]).filter(([, value]) => value !== undefined),
  );
}
