/*
 * Gathers the types of the handlers into one map from group to methods, with no code of its own at
 * run time. The imports are erased, so a module that needs only these types doesn't load the
 * handlers and what they import. A changed signature in a handler shows up here without an edit,
 * while a new group needs both an import and a line below.
 */
import type { activityOperations } from './handlers/activity.ts';
import type { attendanceOperations } from './handlers/attendance.ts';
import type { authOperations } from './handlers/auth.ts';
import type { branchOperations } from './handlers/branches.ts';
import type { bulkImportOperations } from './handlers/bulk-import.ts';
import type { commissionOperations } from './handlers/commissions.ts';
import type { dashboardOperations } from './handlers/dashboard.ts';
import type { diagnosticsOperations } from './handlers/diagnostics.ts';
import type { gradeOperations } from './handlers/grades.ts';
import type { groupOperations } from './handlers/groups.ts';
import type { integrationOperations } from './handlers/integrations.ts';
import type { lessonOperations } from './handlers/lessons.ts';
import type { desktopPushOperations, notificationOperations } from './handlers/notifications.ts';
import type { authzOperations, permissionOperations } from './handlers/permissions.ts';
import type { reportOperations } from './handlers/reports.ts';
import type { searchOperations } from './handlers/search.ts';
import type { semesterOperations } from './handlers/semesters.ts';
import type { formConfigOperations, settingsOperations } from './handlers/settings.ts';
import type { shellOperations } from './handlers/shell.ts';
import type { storageOperations } from './handlers/storage.ts';
import type { studentOperations } from './handlers/students.ts';
import type { subjectOperations } from './handlers/subjects.ts';
import type { subscriptionOperations } from './handlers/subscriptions.ts';
import type { supportOperations } from './handlers/support.ts';
import type { teacherOperations } from './handlers/teachers.ts';
import type { tenantOperations } from './handlers/tenants.ts';
import type { updateOperations } from './handlers/updates.ts';
import type { userOperations } from './handlers/users.ts';

/**
 * Every operation of the host: one line for each group of the bridge, in alphabetical order. The types of `api`
 * follow from the handlers. A group that two modules answer is `typeof one & typeof other`.
 */
export type Operations = {
  /**
   * The key, not the name of the constant, is the first half of an operation's name, as in
   * `semesters.create`. `operations.test.ts` reads these lines as text, so each entry must keep
   * its indent of two spaces and its closing semicolon.
   */
  activity: typeof activityOperations;
  attendance: typeof attendanceOperations;
  auth: typeof authOperations;
  /**
   * From the same module as `permissions`, but a group of its own: a method of one can't be called
   * through the other.
   */
  authz: typeof authzOperations;
  branches: typeof branchOperations;
  commissions: typeof commissionOperations;
  dashboard: typeof dashboardOperations;
  bulkImport: typeof bulkImportOperations;
  /**
   * Shares its module with `notifications`. The module's file name plays no part in the
   * operation's name.
   */
  desktopPush: typeof desktopPushOperations;
  diagnostics: typeof diagnosticsOperations;
  grades: typeof gradeOperations;
  notifications: typeof notificationOperations;
  /**
   * Comes from the settings module, yet its methods are called as `formConfig`, and a packing rule
   * listed under `settings` doesn't apply to them.
   */
  formConfig: typeof formConfigOperations;
  groups: typeof groupOperations;
  integrations: typeof integrationOperations;
  lessons: typeof lessonOperations;
  permissions: typeof permissionOperations;
  reports: typeof reportOperations;
  search: typeof searchOperations;
  semesters: typeof semesterOperations;
  settings: typeof settingsOperations;
  shell: typeof shellOperations;
  storage: typeof storageOperations;
  students: typeof studentOperations;
  subjects: typeof subjectOperations;
  subscriptions: typeof subscriptionOperations;
  support: typeof supportOperations;
  teachers: typeof teacherOperations;
  tenants: typeof tenantOperations;
  updates: typeof updateOperations;
  users: typeof userOperations;
};
