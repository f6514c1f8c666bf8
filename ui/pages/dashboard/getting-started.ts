import { addresses } from '../../shell/data/addresses.ts';

export const SETUP_STEP_ROUTES = {
  teacher: '/teachers',
  subject: '/subjects',
  semester: '/semesters',
  group: '/groups',
  enroll: '/groups',
  attendance: '/attendance',
};
export type SetupStep = keyof typeof SETUP_STEP_ROUTES;
export const SETUP_STEPS = Object.keys(SETUP_STEP_ROUTES) as SetupStep[];

export const CHECKLIST_DISMISSED = 'morvelo:getting-started-dismissed';

export const GUIDE_URLS = {
  en: `${addresses.DOCS_URL}/getting-started/`,
  ar: `${addresses.DOCS_URL}/ar/getting-started/`,
};
