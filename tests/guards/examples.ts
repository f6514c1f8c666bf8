import type { PermissionKey } from '../../db/permission-catalog.ts';
import type { Api } from '../../host/bridge.ts';
import { PASSWORD } from '../../local/sample/index.ts';
import { MARCH, OTP_CODE, type Rows } from './rows.ts';

export interface Example<Args = unknown[]> {
  args: Args;
  /** The permission that the call needs. */
  key?: PermissionKey;
  /** The code of the error, if the call is refused to everybody. */
  refusal?: string;
}

type Examples = {
  [G in keyof Api]: {
    [M in keyof Api[G]]: Api[G][M] extends (...args: infer A) => unknown ? Example<A> : never;
  };
};

const call = <A extends unknown[]>(...args: NoInfer<A>): Example<A> => ({ args });
const needs = <A extends unknown[]>(key: PermissionKey, ...args: NoInfer<A>): Example<A> => ({ key, args });
const refused = <A extends unknown[]>(refusal: string, ...args: NoInfer<A>): Example<A> => ({
  refusal,
  args,
});

export const NEW_PASSWORD = 'a-new-password';
export const MEETING_APP = { clientId: 'app', clientSecret: 'secret-of-the-meeting-app' };

const image = { fileName: 'a.png', contentType: 'image/png', bytes: new Uint8Array([1, 2, 3]) };
const question = {
  questionType: 'true_false',
  questionText: 'Is it?',
  correctAnswer: 't',
  marks: 2,
} as const;
const span = { from: MARCH.periodStart, to: MARCH.periodEnd };

/**
 * A valid call of every operation. The compiler reports missing ones. Give every id that the operation accepts: the
 * tests replace each value in turn by another centre's or by nonsense.
 */
export function examples(r: Rows): Examples {
  const branch = { branchId: r.branch };
  const scope = { semesterId: r.semester, branchId: r.branch };
  const taught = { teacherId: r.teacher, subjectId: r.subject, ...scope };
  const examined = { subjectId: r.subject, groupId: r.group, semesterId: r.semester };
  const lesson = { groupId: r.group, originalDate: '2025-03-11', originalStartTime: '16:00' };

  return {
    activity: {
      list: call({ limit: 5, offset: 0, action: 'auth.signin' }),
      listRecent: call({ limit: 5 }),
    },
    attendance: {
      listSessions: call({ groupId: r.group }),
      listArchivedSessions: call(),
      getSession: call(r.session),
      getPublicCode: call(r.session),
      getDoorToken: call(r.session),
      rosterFor: call({ groupId: r.group, sessionId: r.session }),
      listCheckins: call(r.session),
      createSession: needs('attendance.edit', { groupId: r.group, method: 'qr', rotationSeconds: 30 }),
      closeSession: needs('attendance.edit', r.session),
      reopenSession: needs('attendance.edit', r.spareSession),
      archiveSession: needs('attendance.edit', r.session),
      restoreSession: needs('attendance.edit', r.session),
      deleteSession: needs('attendance.edit', r.spareSession),
      addCheckin: needs('attendance.edit', r.session, r.spareStudent, 'manual'),
      removeCheckin: needs('attendance.edit', r.session, r.student),
    },
    auth: {
      signIn: call({ email: r.ownerEmail, password: PASSWORD }),
      signOut: call(),
      getSession: call(),
      restoreSession: call(),
      me: call(),
      getFirstAdminStatus: call(),
      createFirstAdmin: refused('TENANT_HAS_USERS', { email: 'first@example.test', password: NEW_PASSWORD }),
      forgetPassword: call('nobody@example.test', 'ar'),
      resetPassword: refused('RESET_FLOW_RETIRED', 'token', NEW_PASSWORD),
      changePassword: call({ currentPassword: PASSWORD, newPassword: NEW_PASSWORD }),
      updateProfile: call({ name: 'Hala' }),
    },
    authz: { getMine: call() },
    bankQuestions: {
      list: call(r.bank),
      create: needs('banks.edit', r.bank, question),
      bulkCreate: needs('banks.edit', r.bank, [question]),
      update: needs('banks.edit', r.bankQuestion, { questionText: 'Why?', tags: ['easy'] }),
      duplicate: needs('banks.edit', r.bankQuestion),
      reorder: needs('banks.edit', r.bank, [r.nextBankQuestion, r.bankQuestion]),
      delete: needs('banks.edit', r.bankQuestion),
    },
    bookingCodes: {
      list: needs('booking_codes.view'),
      anyUsable: call(),
      create: needs('booking_codes.create', {
        code: 'ONE',
        groupId: r.group,
        maxUses: 2,
        expiresAt: span.to,
      }),
      createBulk: needs('booking_codes.create', [{ code: 'ONE' }, { code: 'TWO', groupId: r.group }]),
      disable: needs('booking_codes.delete', r.bookingCode),
      delete: needs('booking_codes.delete', r.bookingCode),
      deleteMany: needs('booking_codes.delete', [r.bookingCode]),
    },
    bookingOtp: {
      request: call('family@example.test', 'ar'),
      verify: call(r.otp, OTP_CODE),
    },
    bookingRequests: {
      list: needs('booking_requests.view', { pending: true }),
      countByStatus: needs('booking_requests.view'),
      countWaiting: call(r.group),
      get: needs('booking_requests.view', r.request),
      getByCancelToken: call(r.cancelToken),
      create: call({
        studentName: 'Hala',
        parentPhone: '01005550002',
        subjectId: r.subject,
        requestedGroupId: r.group,
        paymentMethod: 'booking_code',
        paymentReference: r.prepaidCode,
      }),
      cancel: call({ token: r.cancelToken }),
      approve: needs('booking_requests.approve', r.request, 'Welcome'),
      awaitConfirmation: refused('No confirmation is being sent', r.request),
      reject: needs('booking_requests.reject', r.request, 'Sorry'),
      updatePayment: needs('bookings.edit', r.request, 'confirmed', 'Seen'),
    },
    branches: {
      list: call({ includeArchived: true }),
      get: call(r.branch),
      summary: call(),
      create: needs('branches.create', { name: 'Dokki', address: 'Tahrir St', managerUserId: r.user }),
      update: needs('branches.edit', r.branch, { name: 'Dokki', managerUserId: r.user }),
      setDefault: needs('branches.edit', r.branch),
      archive: needs('branches.delete', r.branch),
      unarchive: needs('branches.edit', r.branch),
    },
    bulkImport: {
      recognize: needs('subjects.create', {
        method: 'subjects',
        rows: [{ name: r.subjectName, teachers: r.teacherName }],
      }),
      students: needs('students.create', { rows: [{ full_name: 'Hala', phone: '01005550003' }] }),
      teachers: needs('teachers.create', { rows: [{ name: 'Samir', email: 'samir@example.test' }] }),
      subjects: needs('subjects.create', { rows: [{ name: 'Physics', teachers: r.teacherName }] }),
      groups: needs('groups.create', {
        rows: [
          {
            name: 'A',
            capacity: 9,
            subject: r.subjectName,
            teacher: r.teacherName,
            semester: r.semesterName,
          },
        ],
      }),
    },
    commissions: {
      listEntries: call(MARCH),
      listSummary: call(MARCH),
      listPayments: call(MARCH),
      listCalledGroups: call(MARCH),
      dashboardSummary: call({ rangeStart: span.from, rangeEnd: span.to }),
      listAudit: call({ entryId: r.commission, teacherId: r.teacher, ...MARCH }),
      settle: needs('commissions.settle', MARCH),
      updateEntry: needs('commissions.edit', { id: r.commission, patch: { adjustment: 50, paid: true } }),
      deleteEntry: needs('commissions.delete', r.commission),
    },
    dashboard: { summary: call() },
    desktopPush: { getPrefs: call(), setPrefs: call({ enabled: false }), setLanguage: call('ar') },
    diagnostics: { snapshot: call() },
    exams: {
      list: call({ status: 'draft', groupId: r.group }),
      get: call(r.exam),
      listAttempts: call(r.exam),
      getAttempt: call(r.attempt),
      listForGroup: call(r.group),
      listForStudent: call(r.student),
      create: needs('exams.create', { title: 'Quiz', openAt: span.from, closeAt: span.to, ...examined }),
      update: needs('exams.edit', r.exam, { title: 'Quiz', totalMarks: 9, ...examined }),
      publish: needs('exams.publish', r.exam),
      close: needs('exams.edit', r.exam),
      archive: needs('exams.edit', r.exam),
      duplicate: needs('exams.create', r.exam),
      delete: needs('exams.delete', r.exam),
      addQuestion: needs('exams.edit', r.exam, question),
      addQuestionsFromBank: needs('exams.edit', r.exam, [r.bankQuestion]),
      updateQuestion: needs('exams.edit', r.question, { marks: 3 }),
      duplicateQuestion: needs('exams.edit', r.question),
      reorderQuestions: needs('exams.edit', r.exam, [r.nextQuestion, r.question]),
      deleteQuestion: needs('exams.edit', r.question),
      gradeEssays: needs('exams.grade', r.attempt, { [r.question]: 1 }, { status: 'submitted' }),
      resetAttempt: needs('exams.edit', r.attempt, { status: 'submitted' }),
    },
    formConfig: {
      get: call('booking_form'),
      save: needs('settings.manage', { key: 'booking_form', config: {}, changes: { title: 'Join us' } }),
    },
    grades: {
      list: call(),
      listAll: call(),
      create: needs('grades.create', { name: 'First' }),
      update: needs('grades.edit', r.grade, { name: 'First' }),
      delete: needs('grades.delete', r.grade),
    },
    groups: {
      list: call(branch),
      listArchived: call(branch),
      listAll: call(branch),
      get: call(r.group),
      countActiveSubscriptions: call(r.group),
      teachersForSubject: call(r.subject),
      create: needs('groups.create', { name: 'A', capacity: 9, ...taught }),
      update: needs('groups.edit', r.group, { meetingUrl: 'https://meet.example/new', ...taught }),
      sendMeetingLinkNow: needs('groups.edit', r.group, {
        lessonDate: '2025-03-11',
        lessonTime: '16:00',
        meetingUrl: 'https://meet.example/lesson',
      }),
      archive: needs('groups.edit', r.group),
      restore: needs('groups.edit', r.group),
      delete: needs('groups.delete', r.spareGroup),
    },
    integrations: {
      list: call(),
      zoomConnect: needs('integrations.manage', { accountId: 'account', ...MEETING_APP }),
      zoomDisconnect: needs('integrations.manage'),
      teamsConnect: needs('integrations.manage', { azureTenantId: 'directory', ...MEETING_APP }),
      teamsDisconnect: needs('integrations.manage'),
    },
    inventory: {
      listProducts: call(branch),
      getProduct: call(r.product),
      lowStockCount: call(),
      countSales: call(r.product),
      listMovements: call(r.product),
      listSales: call({ productId: r.product, studentId: r.student, from: span.from }),
      listForStudent: call(r.student),
      salesSummary: call({ ...branch, from: span.from }),
      createProduct: needs('inventory.create', { name: 'Notes', price: 40, currentStock: 5, ...branch }),
      updateProduct: needs('inventory.edit', r.product, { price: 45, ...branch }),
      archiveProduct: needs('inventory.edit', r.product),
      unarchiveProduct: needs('inventory.edit', r.product),
      adjustStock: needs('inventory.edit', { productId: r.product, type: 'restock', qty: 3 }),
      sell: needs('inventory.sell', { productId: r.product, studentId: r.student, qty: 2 }),
      voidSale: needs('inventory.sell', r.sale),
    },
    lessons: {
      listOverrides: call({ groupId: r.group, ...span, withMovedIn: true }),
      listMisled: call({ groupId: r.group, originalDate: lesson.originalDate }),
      awaitNotice: refused('Nobody is being told of this change', r.override),
      findReach: call({ groupId: r.group, event: 'lesson_cancelled' }),
      cancel: needs('schedule.manage', { ...lesson, reason: 'Rain' }),
      reschedule: needs('schedule.manage', { ...lesson, newDate: '2025-03-12', newStartTime: '18:00' }),
      revertOverride: needs('schedule.manage', r.override, 'A mistake'),
      setMeetingOverride: needs('schedule.manage', {
        ...lesson,
        meetingUrlOverride: 'https://meet.example/a',
      }),
    },
    memberships: {
      summary: call(),
      listTiers: call({ includeArchived: true }),
      getTier: call(r.tier),
      getStudentMembership: call(r.student),
      getStudentHistory: call(r.student),
      listMembers: call(r.tier),
      listHeldTiers: call([r.student]),
      listEligibleStudents: call({ tierId: r.tier, search: '01' }),
      revenueSummary: call({ from: span.from }),
      sumPaid: call(r.student),
      getReceiptData: call(r.membership),
      createTier: needs('memberships.create', { name: 'Gold', rank: 3 }),
      updateTier: needs('memberships.edit', { id: r.tier, name: 'Gold' }),
      archiveTier: needs('memberships.edit', r.tier),
      unarchiveTier: needs('memberships.edit', r.tier),
      assignTier: needs('memberships.assign', {
        studentId: r.student,
        tierId: r.spareTier,
        payment: { amountEgp: 200, method: 'cash' },
      }),
      bulkAssign: needs('memberships.assign', {
        tierId: r.spareTier,
        studentIds: [r.student, r.spareStudent],
      }),
      cancelMembership: needs('memberships.assign', { studentId: r.student, reason: 'Moved away' }),
    },
    notifications: {
      list: call({ limit: 5, offset: 0 }),
      listRecent: call({ limit: 5 }),
      unreadCount: call(),
      markRead: call(r.notification),
      markAllRead: call(),
    },
    permissions: {
      listAll: call(),
      listRolePermissions: call(),
      setRolePermission: call({ role: 'staff', permissionKey: 'users.delete', granted: true }),
      saveRolePermissions: call('staff', ['students.view', 'users.delete']),
    },
    questionBanks: {
      list: call(),
      get: call(r.bank),
      create: needs('banks.create', { name: 'Algebra', subjectId: r.subject }),
      update: needs('banks.edit', r.bank, { name: 'Algebra', subjectId: r.subject }),
      delete: needs('banks.delete', r.bank),
    },
    reports: { overview: call(scope), bySubject: call(scope), byTeacher: call(scope), byGroup: call(scope) },
    search: { global: call(r.teacherName) },
    semesters: {
      list: call(),
      listArchived: call(),
      listAll: call(),
      get: call(r.semester),
      countGroups: call(r.semester),
      create: needs('semesters.create', { name: 'Spring', startDate: span.from, endDate: span.to }),
      update: needs('semesters.edit', r.semester, { name: 'Spring' }),
      archive: needs('semesters.edit', r.semester),
      restore: needs('semesters.edit', r.semester),
      delete: needs('semesters.delete', r.spareSemester),
    },
    settings: {
      get: call('default'),
      save: needs('settings.manage', { key: 'default', value: {}, changes: { currency: 'EGP' } }),
      sendSmtpTest: needs('settings.manage', 'desk@example.test'),
      sendWhatsAppTest: needs('settings.manage', '201005550004'),
    },
    // An address that is refused, since a valid one would open a browser.
    shell: { openExternal: call('mailto:desk@example.test') },
    storage: {
      getPublicBaseUrl: call(),
      uploadTeacherAvatar: needs('teachers.edit', { teacherId: r.teacher, ...image }),
      deleteTeacherAvatar: needs('teachers.edit', r.teacher),
      uploadQuestionImage: needs('exams.edit', { source: 'exam', questionId: r.question, ...image }),
      deleteQuestionImage: needs('banks.edit', { source: 'bank', questionId: r.bankQuestion }),
    },
    students: {
      list: call(branch),
      listRecent: call({ limit: 5, offset: 0, withSeats: true }),
      search: call('01'),
      get: call(r.student),
      getProfile: call(r.student),
      listActiveEnrollments: call([r.student]),
      checkDuplicate: call({ phone: r.studentPhone, withSeats: true }),
      create: needs('students.create', { fullName: 'Hala', phone: '01005550003', ...branch }),
      update: needs('students.edit', r.student, { fullName: 'Hala', ...branch }),
      delete: needs('students.delete', r.student, { force: true }),
    },
    subjects: {
      list: call(),
      listArchived: call(),
      listPublic: call(),
      listPublicTree: call(),
      listGroupsPublic: call(r.subject),
      get: call(r.subject),
      create: needs('subjects.create', { name: 'Physics', teacherIds: [r.teacher] }),
      update: needs('subjects.edit', r.subject, { name: 'Physics' }, [r.spareTeacher]),
      setStatus: needs('subjects.edit', r.spareSubject, 'inactive'),
      archive: needs('subjects.edit', r.subject),
      restore: needs('subjects.edit', r.subject),
      delete: needs('subjects.delete', r.spareSubject),
    },
    subscriptions: {
      list: call({ groupIds: [r.group] }),
      listByGroup: call(r.group),
      listRecent: call({ limit: 5 }),
      create: needs('bookings.create', { studentId: r.spareStudent, groupId: r.group }),
      updateStatus: needs('bookings.edit', r.enrolment, 'cancelled', 'active'),
      transfer: needs('bookings.edit', { subscriptionId: r.enrolment, targetGroupId: r.spareGroup }),
      delete: needs('bookings.delete', r.enrolment),
    },
    support: {
      list: call(),
      getUnreadCount: call(),
      get: call(r.ticket),
      create: call({ subject: 'A question', body: 'How do I add a branch?' }),
      reply: call({ ticketId: r.ticket, body: 'Thank you' }),
      close: call({ ticketId: r.ticket }),
    },
    teachers: {
      list: call(),
      listActive: call(),
      listArchived: call(),
      get: call(r.teacher),
      countGroups: call(r.teacher),
      create: needs('teachers.create', { name: 'Samir', commissionType: 'percent', commission: 40 }),
      update: needs('teachers.edit', r.teacher, { name: 'Samir', commission: 120 }),
      archive: needs('teachers.edit', r.teacher),
      restore: needs('teachers.edit', r.teacher),
      delete: needs('teachers.delete', r.spareTeacher),
      sendDashboardInvite: needs('teachers.edit', r.teacher),
      backfillDashboardAccess: needs('teachers.edit'),
    },
    tenants: {
      getCurrent: call(),
      getVertical: call(),
      checkVerticalSwitchEligibility: call(),
      updateSlug: needs('tenants.manage', 'el-amal'),
      setVertical: needs('tenants.manage', { newVertical: 'academic' }),
    },
    updates: {
      getStatus: call(),
      appVersion: call(),
      check: call({ download: false }),
      download: call(),
      install: call(),
    },
    users: {
      list: call(),
      get: call(r.user),
      create: needs('users.create', { email: 'desk@example.test', password: NEW_PASSWORD, role: 'staff' }),
      updateRole: needs('users.edit', r.user, 'staff'),
      setActive: needs('users.delete', r.user, false),
      setBranch: needs('users.edit', r.user, r.branch),
      sendResetLink: call(r.user),
    },
  };
}
