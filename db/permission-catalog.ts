import type { StaffRole } from './schema/auth.ts';

/** The screens show a key's last word as its action, and what comes before it as its page. */
const CATALOG = {
  'page.dashboard.view': ['core', 'Dashboard: View', 'Can view dashboard'],
  'teachers.view': ['academic', 'Teachers: View', 'Can view teachers page'],
  'teachers.create': ['academic', 'Teachers: Create', 'Can add teachers'],
  'teachers.edit': ['academic', 'Teachers: Edit', 'Can update teachers'],
  'teachers.delete': ['academic', 'Teachers: Delete', 'Can delete teachers'],
  'subjects.view': ['academic', 'Subjects: View', 'Can view subjects page'],
  'subjects.create': ['academic', 'Subjects: Create', 'Can add subjects'],
  'subjects.edit': ['academic', 'Subjects: Edit', 'Can update subjects'],
  'subjects.delete': ['academic', 'Subjects: Delete', 'Can delete subjects'],
  'groups.view': ['academic', 'Groups: View', 'Can view groups page'],
  'groups.create': ['academic', 'Groups: Create', 'Can add groups'],
  'groups.edit': ['academic', 'Groups: Edit', 'Can update groups'],
  'groups.delete': ['academic', 'Groups: Delete', 'Can delete groups'],
  'students.view': ['academic', 'Students: View', 'Can view students page'],
  'students.create': ['academic', 'Students: Create', 'Can add students'],
  'students.edit': ['academic', 'Students: Edit', 'Can update students'],
  'students.delete': ['academic', 'Students: Delete', 'Can delete students'],
  'grades.create': ['academic', 'Grades: Create', 'Can add academic grade levels'],
  'grades.edit': ['academic', 'Grades: Edit', 'Can update grade levels'],
  'grades.delete': ['academic', 'Grades: Delete', 'Can delete grade levels'],
  'bookings.view': ['bookings', 'Bookings: View', 'Can view bookings page'],
  'bookings.create': ['bookings', 'Bookings: Create', 'Can create bookings'],
  'bookings.edit': ['bookings', 'Bookings: Edit', 'Can update bookings (status, notes, …)'],
  'bookings.delete': ['bookings', 'Bookings: Delete', 'Can delete bookings'],
  'booking_codes.view': ['bookings', 'Booking Codes: View', 'Can view booking codes'],
  'booking_codes.create': ['bookings', 'Booking Codes: Create', 'Can create booking codes'],
  'booking_codes.delete': ['bookings', 'Booking Codes: Delete', 'Can delete booking codes'],
  'booking_requests.view': ['bookings', 'Booking Requests: View', 'Can view booking requests'],
  'booking_requests.approve': ['bookings', 'Booking Requests: Approve', 'Can approve booking requests'],
  'booking_requests.reject': ['bookings', 'Booking Requests: Reject', 'Can reject booking requests'],
  'attendance.view': ['attendance', 'Attendance: View', 'Can view attendance page'],
  'attendance.edit': ['attendance', 'Attendance: Edit', 'Can open/close sessions and mark students'],
  'schedule.view': ['attendance', 'Schedule: View', 'Can view the lesson schedule calendar'],
  'schedule.manage': ['attendance', 'Schedule: Manage', 'Can cancel, reschedule, and undo lesson overrides'],
  'exams.view': ['exams', 'Exams: View', 'Can view exams + attempts'],
  'exams.create': ['exams', 'Exams: Create', 'Can create or duplicate exams'],
  'exams.edit': ['exams', 'Exams: Edit', 'Can edit exam metadata + questions + reset attempts'],
  'exams.delete': ['exams', 'Exams: Delete', 'Can delete exams'],
  'exams.publish': ['exams', 'Exams: Publish', 'Can publish exams to students (irreversible)'],
  'exams.grade': ['exams', 'Exams: Grade', 'Can manually grade essay answers'],
  'memberships.view': ['memberships', 'Memberships: View', 'Can view membership tiers + members + revenue'],
  'memberships.create': ['memberships', 'Memberships: Create', 'Can create membership tier templates'],
  'memberships.edit': [
    'memberships',
    'Memberships: Edit',
    'Can edit / archive / unarchive membership tier templates',
  ],
  'memberships.assign': [
    'memberships',
    'Memberships: Assign',
    'Can assign students to a tier and cancel their membership',
  ],
  'inventory.view': ['inventory', 'Inventory: View', 'Can view products + stock + sales history'],
  'inventory.create': ['inventory', 'Inventory: Create', 'Can add products to the catalogue'],
  'inventory.edit': [
    'inventory',
    'Inventory: Edit',
    'Can edit products + archive/unarchive + adjust stock counts',
  ],
  'inventory.sell': ['inventory', 'Inventory: Sell', 'Can sell products and void sales'],
  'banks.view': ['exams', 'Question Banks: View', 'Can view question banks'],
  'banks.create': ['exams', 'Question Banks: Create', 'Can create a new question bank'],
  'banks.edit': [
    'exams',
    'Question Banks: Edit',
    'Can edit bank metadata + add/edit/delete/reorder questions',
  ],
  'banks.delete': ['exams', 'Question Banks: Delete', 'Can delete a question bank'],
  'users.view': ['users', 'Users: View', 'Can view users page'],
  'users.create': ['users', 'Users: Create', 'Can add users'],
  'users.edit': ['users', 'Users: Edit', 'Can update users (role, status, …)'],
  'users.delete': ['users', 'Users: Delete', 'Can delete users'],
  'page.access_control.manage': ['system', 'Access Control: Manage', 'Can manage roles & permissions'],
  'semesters.create': ['academic', 'Semesters: Create', 'Can create academic semesters'],
  'semesters.edit': ['academic', 'Semesters: Edit', 'Can update / archive / restore semesters'],
  'semesters.delete': ['academic', 'Semesters: Delete', 'Can delete a semester (only if no groups linked)'],
  'branches.create': ['system', 'Branches: Create', 'Can register additional branch locations'],
  'branches.edit': ['system', 'Branches: Edit', 'Can edit branch metadata + default + archive'],
  'branches.delete': [
    'system',
    'Branches: Delete',
    'Can delete a branch (archive replaces hard delete today)',
  ],
  'commissions.settle': ['system', 'Commissions: Settle', 'Can run the commission settlement for a period'],
  'commissions.edit': [
    'system',
    'Commissions: Edit',
    'Can adjust commission entries (mark paid, notes, adjustment)',
  ],
  'commissions.delete': ['system', 'Commissions: Delete', 'Can undo a commission settlement for a teacher'],
  'integrations.manage': ['system', 'Integrations: Manage', 'Can connect / disconnect meeting providers'],
  'settings.manage': [
    'system',
    'Settings: Manage',
    'Can edit center preferences (form config, branding, SMTP tests, WhatsApp tests)',
  ],
  'tenants.manage': [
    'system',
    'Center URL & Mode: Manage',
    'Can change the public center URL (slug) and switch academic/school mode',
  ],
} as const satisfies Record<string, readonly [category: string, label: string, description: string]>;

export type PermissionKey = keyof typeof CATALOG;

const PERMISSION_KEYS = Object.keys(CATALOG) as PermissionKey[];

export const PERMISSION_CATALOG = PERMISSION_KEYS.map(key => {
  const [category, label, description] = CATALOG[key];
  return { key, category, label, description };
});

/** The owner needs no grants: he may do everything. */
export type GrantedRole = Exclude<StaffRole, 'super_admin'>;

/** What a role may do in a new centre. */
export const ROLE_DEFAULTS: Record<GrantedRole, PermissionKey[]> = {
  admin: PERMISSION_KEYS,
  moderator: PERMISSION_KEYS.filter(key => CATALOG[key][0] !== 'users'),
  teacher: [
    'page.dashboard.view',
    'teachers.view',
    'subjects.view',
    'groups.view',
    'students.view',
    'bookings.view',
    'bookings.create',
    'bookings.edit',
    'attendance.view',
    'attendance.edit',
    'schedule.view',
    'schedule.manage',
    'exams.view',
    'exams.grade',
    'memberships.view',
    'inventory.view',
    'banks.view',
  ],
  staff: [
    'page.dashboard.view',
    'teachers.view',
    'subjects.view',
    'groups.view',
    'students.view',
    'bookings.view',
    'bookings.create',
    'bookings.edit',
    'booking_codes.view',
    'booking_codes.create',
    'schedule.view',
    'exams.view',
    'memberships.view',
    'memberships.assign',
    'inventory.view',
    'inventory.sell',
  ],
};

/** The permissions that teachers and staff always keep. */
export const ROLE_BACKFILLS: Record<'teacher' | 'staff', PermissionKey[]> = {
  teacher: ['exams.view', 'exams.grade', 'memberships.view', 'inventory.view', 'banks.view'],
  staff: [
    'exams.view',
    'memberships.view',
    'memberships.assign',
    'inventory.view',
    'inventory.sell',
    'banks.view',
  ],
};

/** Added at every start and sign-in, even if the owner has removed them. */
export const STANDING_GRANTS: Record<GrantedRole, PermissionKey[]> = {
  admin: ROLE_DEFAULTS.admin,
  moderator: ROLE_DEFAULTS.moderator,
  ...ROLE_BACKFILLS,
};

/** Permissions that nothing checks: without them, people still see the page. */
export const HIDING_NOTHING: PermissionKey[] = [
  'page.dashboard.view',
  'teachers.view',
  'subjects.view',
  'groups.view',
  'students.view',
  'exams.view',
  'memberships.view',
  'inventory.view',
  'banks.view',
];

/** Keys of earlier versions and their replacements. Don't use these again: every start deletes them. */
export const LEGACY_KEY_MAP: Record<string, PermissionKey[]> = {
  'bookings.manage': ['bookings.view', 'bookings.create', 'bookings.edit', 'bookings.delete'],
  'attendance.manage': ['attendance.view', 'attendance.edit'],
  'users.read': ['users.view'],
  'users.write': ['users.view', 'users.create', 'users.edit', 'users.delete'],
  'booking_codes.read': ['booking_codes.view'],
  'forms.view': [],
  'forms.create': [],
  'forms.edit': [],
  'forms.delete': [],
};
