export { PhoneNumbers } from './CallList.tsx';
export { hasLessonToday } from './load-lessons.ts';
export { findNextOnlineLesson } from './next-lesson.ts';
export { findTodaysLessons } from './todays-lessons.ts';
