import { registerActivityHandlers } from './activity.ts';
import { registerAttendanceHandlers } from './attendance.ts';
import { registerAuthHandlers } from './auth.ts';
import { registerBranchesHandlers } from './branches.ts';
import { registerDiagnosticsHandlers } from './diagnostics.ts';
import { registerGroupsHandlers } from './groups.ts';
import { registerIntegrationsHandlers } from './integrations.ts';
import { registerLessonsHandlers } from './lessons.ts';
import { registerNotificationsHandlers } from './notifications.ts';
import { registerPermissionHandlers } from './permissions.ts';
import { registerSearchHandlers } from './search.ts';
import { registerSemestersHandlers } from './semesters.ts';
import { registerSettingsHandlers } from './settings.ts';
import { registerShellHandlers } from './shell.ts';
import { registerStorageHandlers } from './storage.ts';
import { registerStudentsHandlers } from './students.ts';
import { registerSubscriptionsHandlers } from './subscriptions.ts';
import { registerSupportHandlers } from './support.ts';
import { registerTenantsHandlers } from './tenants.ts';
import { registerUpdateHandlers } from './updates.ts';
import { registerUsersHandlers } from './users.ts';

/** Registers every operation, one line a domain, in alphabetical order. Called once, before the window opens. */
export function registerAllHandlers() {
  registerActivityHandlers();
  registerAttendanceHandlers();
  registerAuthHandlers();
  registerBranchesHandlers();
  registerDiagnosticsHandlers();
  registerGroupsHandlers();
  registerIntegrationsHandlers();
  registerLessonsHandlers();
  registerNotificationsHandlers();
  registerPermissionHandlers();
  registerSearchHandlers();
  registerSemestersHandlers();
  registerSettingsHandlers();
  registerShellHandlers();
  registerStorageHandlers();
  registerStudentsHandlers();
  registerSubscriptionsHandlers();
  registerSupportHandlers();
  registerTenantsHandlers();
  registerUpdateHandlers();
  registerUsersHandlers();
}
