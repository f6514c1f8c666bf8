import { BookOpen } from 'lucide-react';
import { useState } from 'react';
import type { StudentProfile } from '../../../host/lib/students/profile.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Card, EmptyState } from '../../shell/kit/index.ts';
import { EnrollmentRow, type ProfileEnrolment } from './EnrollmentRow.tsx';
import { TransferEnrollmentDialog } from './TransferEnrollmentDialog.tsx';

export function SubjectsTab({ profile, onChanged }: { profile: StudentProfile; onChanged: () => void }) {
  const t = useVerticalT();
  const [moved, setMoved] = useState<{ enrollment: ProfileEnrolment; subjectId: string | null }>();

  if (profile.subjects.length === 0) {
    return (
      <Card>
        <EmptyState icon={BookOpen} title={t('student_profile.no_subjects')} />
      </Card>
    );
  }
  return (
    <>
      {profile.subjects.map(({ id, name, enrollments }) => (
        <Card
          key={id ?? name}
          flush
          icon={BookOpen}
          tone="lavender"
          title={<bdi>{name}</bdi>}
          actions={
            <span className="muted text-sm">
              {t('student_profile.enrollments_count', { count: enrollments.length })}
            </span>
          }
        >
          <ul>
            {enrollments.map(enrollment => (
              <EnrollmentRow
                key={enrollment.subscriptionId}
                enrollment={enrollment}
                onTransfer={() => setMoved({ enrollment, subjectId: id })}
              />
            ))}
          </ul>
        </Card>
      ))}
      {moved && (
        <TransferEnrollmentDialog
          {...moved}
          studentName={profile.student.fullName}
          onTransferred={onChanged}
          onClose={() => setMoved(undefined)}
        />
      )}
    </>
  );
}
