export { teacherDisplayName } from './names.ts';
export { TeacherAvatar } from './TeacherAvatar.tsx';
