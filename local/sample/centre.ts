import type { Database } from '../../db/client.ts';
import { addActivity } from './activity.ts';
import { addAttendance } from './attendance.ts';
import { addBookings } from './bookings.ts';
import { addBranches } from './branches.ts';
import { addCatalogue, addCatalogueArchive } from './catalogue.ts';
import { addCommissions } from './commissions.ts';
import { createContext, type Sample, type Size } from './context.ts';
import { addEnrolments } from './enrolments.ts';
import { addExams } from './exams.ts';
import { addGroups } from './groups.ts';
import { addLessonChanges } from './lessons.ts';
import { addMemberships } from './memberships.ts';
import { addNotifications, addTickets } from './messaging.ts';
import { createRandom } from './random.ts';
import { addShop } from './shop.ts';
import { addStaff } from './staff.ts';
import { addStudents } from './students.ts';

/** In this order, because later ones use the rows of earlier ones. */
const SHARES: ((sample: Sample) => Promise<void>)[] = [
  addBranches,
  addStaff,
  addCatalogue,
  addGroups,
  addCatalogueArchive,
  addStudents,
  addEnrolments,
  addBookings,
  addLessonChanges,
  addAttendance,
  addExams,
  addNotifications,
  addTickets,
  addActivity,
  addMemberships,
  addShop,
  addCommissions,
];

/** Fills an empty centre with the data of a year, up to today. */
export async function fillCentre(db: Database, tenantId: string, size: Size = 'ordinary') {
  const context = await createContext(db, tenantId, size);
  // Each has its own random numbers, so that a change to one doesn't change the others.
  for (const share of SHARES) await share({ ...context, random: createRandom(share.name) });
}
