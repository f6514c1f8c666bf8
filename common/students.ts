/** More students may match a search than it answers. */
export const STUDENTS_FOUND = 15;

/** Of a student's check-ins, his profile has the latest. */
export const CHECKINS_SHOWN = 50;
