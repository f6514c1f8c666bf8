/** The most students that a search returns. */
export const STUDENTS_FOUND = 15;

/** The most check-ins that a student's profile lists, the latest first. */
export const CHECKINS_SHOWN = 50;
