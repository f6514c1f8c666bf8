import {
  BookOpen,
  CalendarRange,
  CircleCheck,
  GraduationCap,
  Landmark,
  Lock,
  type LucideIcon,
  Mail,
  MessageSquareText,
  Phone,
  Smartphone,
  UserRound,
} from 'lucide-react';
import { CHECKINS_SHOWN } from '../../../common/students.ts';
import type { StudentProfile } from '../../../host/lib/students/profile.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Card, FigureCard, FigureGrid } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';

const FIGURES = [
  { name: 'subjects', of: 'totalSubjects', icon: BookOpen, tone: 'lavender' },
  { name: 'active', of: 'activeSubjects', icon: CircleCheck, tone: 'mint' },
  { name: 'enrollments', of: 'totalEnrollments', icon: PAGES.bookings.icon, tone: 'sky' },
  { name: 'attendance', of: 'attendanceCount', icon: PAGES.attendance.icon, tone: 'peach' },
] as const;

const NOTES = [
  { of: 'parentNotes', title: 'parent_notes', hint: 'parent_notes_visible_hint', icon: MessageSquareText },
  { of: 'notes', title: 'notes', hint: 'notes_internal_hint', icon: Lock },
] as const;

export function DetailsTab({ profile: { student, stats } }: { profile: StudentProfile }) {
  const t = useVerticalT();
  const { fullName, phone, parentPhone, email, grade, faculty, academicYear } = student;
  const notes = NOTES.filter(({ of }) => student[of]);
  return (
    <>
      <Card>
        <dl className="grid gap-4 sm:grid-cols-2 lg:grid-cols-3">
          <ProfileField icon={UserRound} label={t('student_profile.full_name')} value={fullName} />
          <ProfileField
            icon={Smartphone}
            label={t('student_profile.student_phone')}
            value={phone}
            dir="ltr"
          />
          <ProfileField
            icon={Phone}
            label={t('student_profile.parent_phone')}
            value={parentPhone}
            dir="ltr"
          />
          <ProfileField icon={Mail} label={t('student_profile.parent_email')} value={email} dir="ltr" />
          <ProfileField icon={GraduationCap} label={t('student_profile.grade')} value={grade} />
          {faculty && <ProfileField icon={Landmark} label={t('students.form.faculty')} value={faculty} />}
          {academicYear && (
            <ProfileField
              icon={CalendarRange}
              label={t('students.form.academic_year')}
              value={academicYear}
            />
          )}
        </dl>
      </Card>
      {notes.length > 0 && (
        <div className="grid auto-cols-fr gap-4 lg:grid-flow-col">
          {notes.map(({ of, title, hint, icon }) => (
            <Card
              key={of}
              icon={icon}
              title={t(`student_profile.${title}`)}
              description={t(`student_profile.${hint}`)}
            >
              <p className="whitespace-pre-wrap wrap-anywhere">
                <bdi>{student[of]}</bdi>
              </p>
            </Card>
          ))}
        </div>
      )}
      <FigureGrid>
        {FIGURES.map(({ name, of, ...look }) => (
          <FigureCard
            key={name}
            label={t(`student_profile.stats.${name}`)}
            value={stats[of]}
            hint={
              name === 'attendance' &&
              stats[of] >= CHECKINS_SHOWN &&
              t('student_profile.latest_attendance', { count: CHECKINS_SHOWN })
            }
            {...look}
          />
        ))}
      </FigureGrid>
    </>
  );
}

interface ProfileFieldProps {
  icon: LucideIcon;
  label: string;
  value: string | null;
  dir?: 'ltr';
}

function ProfileField({ icon: Icon, label, value, dir }: ProfileFieldProps) {
  return (
    <div className="grid min-w-0 gap-1">
      <dt className="muted flex items-center gap-1.5 text-xs">
        <Icon className="icon-sm" />
        {label}
      </dt>
      <dd className="lines font-medium" title={value ?? undefined}>
        {value ? <bdi dir={dir}>{value}</bdi> : <span className="faint">—</span>}
      </dd>
    </div>
  );
}
