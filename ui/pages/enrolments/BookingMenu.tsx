import { Check, Copy, Trash2, X } from 'lucide-react';
import { daysBetween, today } from '../../../common/day.ts';
import type { Subscription } from '../../../db/schema/index.ts';
import type { EnrolmentWithRelations } from '../../../host/handlers/subscriptions.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useAction } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { Menu, MenuItem, MenuLine, useConfirm, useCopy } from '../../shell/kit/index.ts';
import { useSeating } from '../groups/index.ts';
import { freesSeat, useTellWaiting } from './free-seat.ts';
import { toStoredStatus, toUiStatus, type UiStatus } from './status.ts';

/** Trials are cancelled once the student has missed the next lesson, a week later. */
const mayBeTrial = ({ startDate }: Subscription) => startDate && daysBetween(startDate, today()) <= 8;

/** Whether the teacher gets a percentage of what the group's students pay each month. */
async function isShared({ groupId, group }: EnrolmentWithRelations) {
  const [fees, teacher] = await Promise.all([
    api.groups.get(groupId),
    group?.teacherId ? api.teachers.get(group.teacherId) : null,
  ]);
  return Boolean(fees?.monthlyFeeEgp && teacher?.commissionType === 'percent' && Number(teacher.commission));
}

export function BookingMenu({
  enrolment,
  onChanged,
}: {
  enrolment: EnrolmentWithRelations;
  onChanged: () => unknown;
}) {
  const t = useVerticalT();
  const { id, attendanceCode, student, group } = enrolment;
  const { copy } = useCopy({ copiedToast: t('student_profile.code_copied') });
  const status = toUiStatus(enrolment.status);
  const seat = useSeating('confirm');
  const confirm = useConfirm();
  const { has } = useAuthz();

  const tellWaiting = useTellWaiting();

  async function changeTo(to: UiStatus) {
    const isFreed = await freesSeat(enrolment);
    const changed = await seat(
      // A colleague may have moved the student: what was cancelled here would leave him in his new group.
      alsoIn => api.subscriptions.updateStatus(id, toStoredStatus(to), enrolment.status, alsoIn),
      student?.fullName,
      group,
    );
    return changed && { ...changed, isFreed };
  }
  const change = useAction(changeTo, {
    done: 'bookings.toast.status_updated',
    failed: 'bookings.toast.status_failed',
    after(changed, to) {
      const isRead = to === 'canceled' && mayBeTrial(changed) ? tellOfTrials() : Promise.resolve();
      if (changed.isFreed && group) isRead.then(() => tellWaiting(group));
      return onChanged();
    },
  });
  async function tellOfTrials() {
    if (!(await isShared(enrolment).catch(() => false))) return;
    const body = has('bookings.delete') ? 'bookings.cancelled_early' : 'bookings.cancelled_early_ask';
    await confirm({ isMessage: true, title: student?.fullName ?? '—', body: t(body) });
  }
  async function deleteIt() {
    const isFreed = await freesSeat(enrolment);
    await api.subscriptions.delete({ id, seen: enrolment.status });
    return { isFreed };
  }
  const remove = useAction(deleteIt, {
    done: 'bookings.toast.deleted',
    failed: 'bookings.toast.delete_failed',
    after({ isFreed }) {
      if (isFreed && group) tellWaiting(group);
      return onChanged();
    },
  });
  const busy = change.busy || remove.busy;

  return (
    <Menu>
      {status === 'confirmed' && attendanceCode && (
        <MenuItem icon={Copy} onSelect={() => copy(attendanceCode)}>
          {t('bookings.actions.attendance_code', { code: isolated(attendanceCode) })}
        </MenuItem>
      )}
      {status !== 'confirmed' && (
        <MenuItem icon={Check} disabled={busy} onSelect={() => change('confirmed')}>
          {t('bookings.actions.confirm')}
        </MenuItem>
      )}
      {/* Stays in its place, or whoever presses it again would meet "Delete" there. */}
      <MenuItem icon={X} disabled={busy || status === 'canceled'} onSelect={() => change('canceled')}>
        {t('bookings.actions.cancel')}
      </MenuItem>
      <MenuLine />
      <MenuItem icon={Trash2} danger disabled={busy} onSelect={() => remove()}>
        {t('bookings.actions.delete')}
      </MenuItem>
    </Menu>
  );
}
