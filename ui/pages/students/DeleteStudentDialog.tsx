import { useState } from 'react';
import { addDays, today } from '../../../common/day.ts';
import { isRunning } from '../../../common/group-state.ts';
import type { Student } from '../../../db/schema/index.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import { type TextKey, useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import { formatMoney, isolated } from '../../shell/display/format.ts';
import { withBranch } from '../../shell/display/tell-apart.ts';
import { Banner, ConfirmDialog, ignoreEarlyPresses } from '../../shell/kit/index.ts';

interface DeleteStudentDialogProps {
  student: Student;
  /** A toast, for pages on which the student doesn't visibly disappear. */
  done?: TextKey;
  onDeleted: () => void;
  onClose: () => void;
}

/** Names what would be deleted too, and asks a second time if there are check-ins. */
export function DeleteStudentDialog({ student, done, onDeleted, onClose }: DeleteStudentDialogProps) {
  const { language } = useLanguage();
  const t = useVerticalT();
  const { seesPay } = useAuthz();
  const { data: belongings } = useOperation(() => loadBelongings(student.id), [student.id], {
    failed: 'students.toast.delete_failed',
    onFailed: onClose,
  });
  const [checkins, setCheckins] = useState<number>();
  const [error, setError] = useState<string>();
  const force = checkins !== undefined;

  function askAgain(failure: CallFailure) {
    if (failure.code !== 'STUDENT_HAS_ATTENDANCE') throw failure;
    setCheckins((failure.details as { attendanceCount?: number } | undefined)?.attendanceCount ?? 0);
    return false as const;
  }

  const remove = useAction(
    () => {
      setError(undefined);
      return api.students.delete(student.id, { force }).catch(askAgain);
    },
    { done, failed: 'students.toast.delete_failed', tell: setError, close: onClose, after: onDeleted },
  );

  if (!belongings) return null;
  const { paid, bought, papers, groups, countsForPay } = belongings;
  const inPounds = (amount: number) => isolated(formatMoney(amount, language, t('billing.currency_egp')));
  const confirmText = force ? 'students.delete_dialog.force_delete_btn' : 'common.delete';
  return (
    <ConfirmDialog
      open
      dangerous
      title={t('students.delete_dialog.title')}
      body={
        <div className="grid gap-3">
          <p>
            {t('students.delete_dialog.message')} {t('students.delete_dialog.student_label')}{' '}
            <bdi className="font-semibold text-ink">{student.fullName || '—'}</bdi>
          </p>
          {groups.length > 0 && (
            <Banner tone="warning">
              {t('students.delete_dialog.has_groups_warning')}
              {groups.map(group => (
                <span key={group.id} className="block">
                  <bdi className="font-semibold">{withBranch(group).name}</bdi>
                </span>
              ))}
              {t('students.delete_dialog.only_leaves')}
            </Banner>
          )}
          {seesPay && countsForPay && (
            <Banner tone="warning">{t('students.delete_dialog.counts_for_pay')}</Banner>
          )}
          {papers > 0 && (
            <Banner tone="warning">{t('students.delete_dialog.has_exams_warning', { count: papers })}</Banner>
          )}
          {paid > 0 && (
            <Banner tone="warning">
              {t('students.delete_dialog.has_payments_warning', { amount: inPounds(paid) })}
            </Banner>
          )}
          {bought > 0 && (
            <Banner tone="warning">
              {t('students.delete_dialog.has_sales_warning', { amount: inPounds(bought) })}
            </Banner>
          )}
          {force && (
            <div ref={takeFocus} tabIndex={-1} className="outline-none">
              <Banner tone="danger">
                {t('students.delete_dialog.has_attendance_warning', { count: checkins })}
              </Banner>
            </div>
          )}
          {error && <Banner tone="danger">{error}</Banner>}
        </div>
      }
      confirmText={t(remove.busy ? 'common.saving' : confirmText)}
      busy={remove.busy}
      onConfirm={() => remove()}
      onCancel={onClose}
    />
  );
}

/** Whoever presses the button or Enter twice must not answer the second question too. */
function takeFocus(warning: HTMLElement | null) {
  ignoreEarlyPresses(warning);
  warning?.focus();
}

async function loadBelongings(id: string) {
  const [paid, sales, papers, profile] = await Promise.all([
    api.memberships.sumPaid(id),
    api.inventory.listForStudent(id),
    api.exams.listForStudent(id),
    api.students.getProfile(id),
  ]);
  const enrolments = profile?.subjects.flatMap(({ enrollments }) => enrollments) ?? [];
  const seats = enrolments.filter(({ status, group }) => status === 'active' && isRunning(group));
  const bought = sales.reduce((sum, { total }) => sum + Number(total), 0);
  const since = addDays(today(), -60); // a month is mostly paid for within the next one
  const countsForPay = enrolments.some(({ endDate, group, teacher }) => {
    // Archiving a group doesn't end its enrolments, and an active one may still have the date of an earlier archiving.
    const closedOn = isRunning(group) ? undefined : group.archivedAt?.toJSON();
    return teacher?.commissionType === 'percent' && (endDate ?? closedOn ?? today()) >= since;
  });
  return { paid, bought, papers: papers.length, groups: seats.map(({ group }) => group), countsForPay };
}
