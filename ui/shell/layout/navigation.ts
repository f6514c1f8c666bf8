import {
  BookmarkCheck,
  BookOpen,
  CalendarClock,
  CalendarDays,
  CalendarRange,
  ChartColumn,
  ChartPie,
  ClipboardList,
  Crown,
  FileCheck2,
  GraduationCap,
  History,
  Layers,
  LayoutDashboard,
  type LucideIcon,
  Package,
  Presentation,
  Settings,
  SlidersHorizontal,
  Ticket,
  User,
  UserCheck,
  UserCog,
  UsersRound,
} from 'lucide-react';
import type { TextKey } from '../../../common/texts.ts';
import type { PermissionKey } from '../../../db/permission-catalog.ts';
import type { Tone } from '../kit/index.ts';

export interface NavItem {
  labelKey: TextKey;
  to: string;
  icon: LucideIcon;
  accent: Tone;
  /** The permission without which the item is hidden. */
  perm?: PermissionKey;
  adminOnly?: boolean;
}

/** The pages with a name and an icon of their own. */
export const PAGES = {
  dashboard: { labelKey: 'nav.dashboard', to: '/', icon: LayoutDashboard, accent: 'sky' },

  teachers: { labelKey: 'nav.teachers', to: '/teachers', icon: Presentation, accent: 'sky' },
  subjects: { labelKey: 'nav.subjects', to: '/subjects', icon: BookOpen, accent: 'lavender' },
  academicStructure: {
    labelKey: 'nav.academic_structure',
    to: '/academic-structure',
    icon: Layers,
    accent: 'mint',
  },
  semesters: { labelKey: 'nav.semesters', to: '/semesters', icon: CalendarRange, accent: 'mint' },
  groups: { labelKey: 'nav.groups', to: '/groups', icon: UsersRound, accent: 'peach' },
  students: { labelKey: 'nav.students', to: '/students', icon: GraduationCap, accent: 'rose' },
  memberships: { labelKey: 'nav.memberships', to: '/memberships', icon: Crown, accent: 'lavender' },

  schedule: {
    labelKey: 'nav.schedule',
    to: '/schedule',
    icon: CalendarDays,
    accent: 'sky',
    perm: 'schedule.view',
  },
  attendance: {
    labelKey: 'nav.attendance',
    to: '/attendance',
    icon: UserCheck,
    accent: 'mint',
    perm: 'attendance.view',
  },
  bookings: {
    labelKey: 'nav.bookings',
    to: '/bookings',
    icon: BookmarkCheck,
    accent: 'lavender',
    perm: 'bookings.view',
  },
  bookingCodes: {
    labelKey: 'nav.booking_codes',
    to: '/booking-codes',
    icon: Ticket,
    accent: 'sky',
    perm: 'booking_codes.view',
  },
  bookingRequests: {
    labelKey: 'nav.booking_requests',
    to: '/booking-requests',
    icon: ClipboardList,
    accent: 'peach',
    perm: 'booking_requests.view',
  },
  forms: { labelKey: 'nav.forms', to: '/forms', icon: ClipboardList, accent: 'lime' },
  inventory: { labelKey: 'nav.inventory', to: '/inventory', icon: Package, accent: 'peach' },

  exams: { labelKey: 'nav.exams', to: '/exams', icon: FileCheck2, accent: 'lavender' },
  questionBanks: { labelKey: 'nav.question_banks', to: '/question-banks', icon: Layers, accent: 'sky' },
  reports: { labelKey: 'nav.reports', to: '/reports', icon: ChartColumn, accent: 'sky' },

  users: { labelKey: 'nav.users', to: '/users', icon: UserCog, accent: 'lime', perm: 'users.view' },
  activity: { labelKey: 'nav.activity', to: '/activity', icon: History, accent: 'lavender', adminOnly: true },
  permissions: {
    labelKey: 'nav.permissions',
    to: '/permissions',
    icon: UserCog,
    accent: 'rose',
    perm: 'users.edit',
  },
  settings: { labelKey: 'nav.settings', to: '/settings', icon: Settings, accent: 'sky' },
  profile: { labelKey: 'header.my_profile', to: '/profile', icon: User, accent: 'sky' },
} satisfies Record<string, NavItem>;

export interface NavSection {
  key: string;
  titleKey: TextKey;
  icon: LucideIcon;
  items: NavItem[];
}

const { teachers, subjects, academicStructure, semesters, groups, students, memberships } = PAGES;
const { schedule, attendance, bookings, bookingCodes, bookingRequests, forms, inventory } = PAGES;
const { dashboard, exams, questionBanks, reports, users, activity, permissions, settings } = PAGES;

/** The sidebar below the dashboard. */
export const NAV_SECTIONS: NavSection[] = [
  {
    key: 'academic',
    titleKey: 'nav.academic',
    icon: GraduationCap,
    items: [teachers, subjects, academicStructure, groups, students, memberships],
  },
  {
    key: 'operations',
    titleKey: 'nav.operations_section',
    icon: CalendarClock,
    items: [schedule, attendance, bookings, bookingCodes, bookingRequests, forms, inventory],
  },
  {
    key: 'insights',
    titleKey: 'nav.insights_section',
    icon: ChartPie,
    items: [exams, questionBanks, reports],
  },
  {
    key: 'system',
    titleKey: 'nav.system',
    icon: SlidersHorizontal,
    items: [users, activity, permissions, settings],
  },
];

/** The pages that the search finds, for all users. */
export const SEARCH_PAGES: NavItem[] = [
  dashboard,
  teachers,
  subjects,
  semesters,
  groups,
  students,
  users,
  bookings,
  bookingCodes,
  bookingRequests,
  attendance,
  forms,
  reports,
  activity,
  permissions,
  settings,
];

/** Whether the path shows that page or one below it. */
export const isWithin = (path: string, { to }: NavItem) =>
  path === to || (to !== '/' && path.startsWith(`${to}/`));
