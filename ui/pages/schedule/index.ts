export { findNextOnlineLesson } from './next-lesson.ts';
