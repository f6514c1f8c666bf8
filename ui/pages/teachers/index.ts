export { TeacherAvatar } from './TeacherAvatar.tsx';
