import { useState } from 'react';
import type { Teacher } from '../../../db/schema/index.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { resolveStorageUrl } from '../../shell/data/pictures.ts';
import { hashString } from '../../shell/display/text-hash.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { teacherDisplayName, teacherInitial } from './names.ts';

export function TeacherPhoto({ teacher }: { teacher: Teacher }) {
  const address = resolveStorageUrl(teacher.imagePath);
  const [broken, setBroken] = useState<string>();
  if (!address || address === broken) return <DefaultTeacherAvatar name={teacher.name} />;
  return (
    <img
      className="size-full object-cover"
      src={address}
      alt={teacherDisplayName(teacher)}
      onError={() => setBroken(address)}
    />
  );
}

const nameHue = (name: string) => hashString(name || 'teacher') % 360;

function DefaultTeacherAvatar({ name }: { name: string }) {
  const t = useVerticalT();
  const hue = nameHue(name);
  const colours = {
    background: `linear-gradient(135deg, hsl(${hue}, 65%, 88%) 0%, hsl(${(hue + 30) % 360}, 60%, 78%) 100%)`,
    color: `hsl(${hue}, 55%, 32%)`,
  };
  return (
    <span
      role="img"
      aria-label={t('teachers.default_avatar')}
      className="relative grid size-full place-items-center"
      style={colours}
    >
      <PAGES.teachers.icon className="absolute size-[55%] stroke-[1.2] opacity-25" />
      <span className="relative font-semibold text-3xl">{teacherInitial(name)}</span>
    </span>
  );
}
