export { PhoneNumbers } from './CallList.tsx';
export { isDayOff } from './load-lessons.ts';
export { findNextOnlineLesson } from './next-lesson.ts';
