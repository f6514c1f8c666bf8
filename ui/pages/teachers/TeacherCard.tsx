import { Eye, type LucideIcon, Mail, Phone } from 'lucide-react';
import type { CSSProperties, ReactNode } from 'react';
import { Link } from 'react-router-dom';
import type { Teacher } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Ltr, Menu, StatusBadge } from '../../shell/kit/index.ts';
import { teacherDisplayName } from './names.ts';
import { TeacherName } from './TeacherName.tsx';
import { TeacherPhoto } from './TeacherPhoto.tsx';
import './teachers.css';

interface TeacherCardProps {
  teacher: Teacher;
  /** Its position on the page, by which its entrance animation is delayed. */
  place: number;
  /** The items of its menu. */
  children: ReactNode;
}

export function TeacherCard({ teacher, place, children }: TeacherCardProps) {
  const { t } = useLanguage();
  const name = teacherDisplayName(teacher) || '—';
  return (
    <article className="card teacher-card" style={{ '--place': place } as CSSProperties}>
      <Link
        to={`/teachers/${teacher.id}`}
        className="teacher-tile"
        aria-label={`${t('teachers.card.view_profile')}: ${name}`}
      >
        <TeacherPhoto teacher={teacher} />
        <span className="veil">
          <Eye />
          {t('teachers.card.view_profile')}
        </span>
      </Link>
      <div className="grid min-w-0 flex-1 grid-cols-1 gap-1 text-ink-2 text-sm">
        <header className="flex items-center justify-between gap-2">
          <h2 className="lines font-semibold text-base text-ink" title={name}>
            <TeacherName teacher={teacher} />
          </h2>
          <Menu>{children}</Menu>
        </header>
        <p className="flex items-center justify-between gap-2">
          <bdi className="lines">{teacher.specialization || '—'}</bdi>
          <StatusBadge variant={teacher.active ? 'success' : 'neutral'}>
            {t(teacher.active ? 'common.active' : 'common.inactive')}
          </StatusBadge>
        </p>
        {teacher.email && <Contact icon={Mail} value={teacher.email} />}
        {teacher.phone && <Contact icon={Phone} value={teacher.phone} />}
      </div>
    </article>
  );
}

export const Contact = ({ icon: Icon, value }: { icon: LucideIcon; value: string | null }) => (
  <p className="flex items-center gap-2">
    <Icon className="text-ink-3" />
    <span className="truncate" dir="ltr">
      <Ltr>{value || '—'}</Ltr>
    </span>
  </p>
);
