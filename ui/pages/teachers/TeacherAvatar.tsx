import type { ComponentProps } from 'react';
import { resolveStorageUrl } from '../../shell/data/pictures.ts';
import { Avatar } from '../../shell/kit/index.ts';
import { teacherInitial } from './names.ts';

interface TeacherAvatarProps extends Pick<ComponentProps<typeof Avatar>, 'size'> {
  teacher: { name: string; imagePath?: string | null };
}

export const TeacherAvatar = ({ teacher: { name, imagePath }, size }: TeacherAvatarProps) => (
  <Avatar name={name} src={resolveStorageUrl(imagePath)} tone="sky" size={size}>
    {teacherInitial(name)}
  </Avatar>
);
