import { ArrowLeftRight } from 'lucide-react';
import { groupState } from '../../../common/group-state.ts';
import { isTextKey } from '../../../common/texts.ts';
import type { StudentProfile } from '../../../host/lib/students/profile.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { joinedName } from '../../shell/data/options.ts';
import { formatDay } from '../../shell/display/instants.ts';
import { withBranch } from '../../shell/display/tell-apart.ts';
import { Button, CopyButton, Ltr, StatusBadge } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';

export type ProfileEnrolment = StudentProfile['subjects'][number]['enrollments'][number];

const STATUS_TONES: Record<string, 'success' | 'destructive' | 'neutral'> = {
  active: 'success',
  cancelled: 'destructive',
  ended: 'neutral',
};

export function EnrollmentRow({
  enrollment,
  onTransfer,
}: {
  enrollment: ProfileEnrolment;
  onTransfer: () => void;
}) {
  const t = useVerticalT();
  const { group, semester, teacher, status, startDate, attendanceCode } = enrollment;
  const { name } = withBranch(group);
  const isActive = status === 'active';
  const statusKey = `student_profile.status.${status}`;
  return (
    <li className="flex items-center gap-3 border-line border-t px-4 py-3">
      <div className="grid min-w-0 flex-1 gap-1">
        <p className="flex min-w-0 items-center gap-2 font-medium">
          <PAGES.groups.icon className="faint" />
          <bdi className="lines">{isActive ? joinedName({ name, semester }, t) : name}</bdi>
          {group.status === 'inactive' && (
            <StatusBadge>
              {t(groupState(group) === 'full' ? 'student_profile.group_full' : 'bookings.archived_label')}
            </StatusBadge>
          )}
        </p>
        <p className="muted flex flex-wrap items-center gap-x-4 gap-y-1 text-sm">
          {teacher && (
            <span>
              {t('student_profile.teacher')}: <bdi>{teacher.name}</bdi>
            </span>
          )}
          {startDate && (
            <span>
              {t('student_profile.from')}: <Ltr>{formatDay(startDate)}</Ltr>
            </span>
          )}
          {isActive && attendanceCode && <AttendanceCodeChip code={attendanceCode} />}
        </p>
      </div>
      {isActive && (
        <Button size="sm" icon={ArrowLeftRight} title={t('transfer.btn_tooltip')} onClick={onTransfer}>
          <span className="max-md:sr-only">{t('transfer.btn')}</span>
        </Button>
      )}
      <StatusBadge variant={STATUS_TONES[status] ?? 'sky'}>
        {isTextKey(statusKey) ? t(statusKey) : status}
      </StatusBadge>
    </li>
  );
}

function AttendanceCodeChip({ code }: { code: string }) {
  const t = useVerticalT();
  return (
    <CopyButton
      value={code}
      label={code}
      copiedLabel={code}
      copiedToast={t('student_profile.code_copied')}
      title={t('student_profile.attendance_code_tooltip')}
      resetMs={1500}
      variant="soft"
      className="font-(family-name:--font-code) font-semibold tracking-[0.12em]"
    />
  );
}
