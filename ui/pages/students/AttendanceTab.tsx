import { localDay } from '../../../common/day.ts';
import { CHECKINS_SHOWN } from '../../../common/students.ts';
import type { StudentProfile } from '../../../host/lib/students/profile.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { formatInstant } from '../../shell/display/instants.ts';
import { Card, EmptyState, Table } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';

const COLUMNS = {
  date: 'time',
  subject: 'text',
  group: 'text',
  method: { kind: 'status', className: 'muted' },
} as const;

export function AttendanceTab({ profile: { attendance } }: { profile: StudentProfile }) {
  const t = useVerticalT();
  if (attendance.length === 0) {
    return (
      <Card>
        <EmptyState icon={PAGES.attendance.icon} title={t('student_profile.no_attendance')} />
      </Card>
    );
  }
  return (
    <>
      <Table
        columns={COLUMNS}
        headOf={column => t(`student_profile.attendance.${column}`)}
        rows={attendance}
        cellsOf={({ checkedInAt, startedAt, subjectName, groupName, method }) => ({
          date: formatInstant(
            // An absence can be corrected days after the lesson.
            localDay(checkedInAt) === localDay(startedAt) ? checkedInAt : startedAt,
            'MMM dd, yyyy HH:mm',
          ),
          subject: subjectName,
          group: groupName,
          method,
        })}
      />
      {attendance.length >= CHECKINS_SHOWN && (
        <p className="hint">{t('student_profile.latest_attendance', { count: CHECKINS_SHOWN })}</p>
      )}
    </>
  );
}
