import { useMemo } from 'react';
import { textOrNull } from '../../../common/input.ts';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { type Translate, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { orderBy } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { endedLast, joinedName, leavesBefore, optionOf } from '../../shell/data/options.ts';
import { isolated } from '../../shell/display/format.ts';
import { formatDay } from '../../shell/display/instants.ts';
import { withBranch } from '../../shell/display/tell-apart.ts';
import { Field, FormDialog, type SearchOption, SearchSelect, Textarea } from '../../shell/kit/index.ts';
import { useSeating } from '../groups/index.ts';
import type { ProfileEnrolment } from './EnrollmentRow.tsx';

interface TransferEnrollmentDialogProps {
  enrollment: ProfileEnrolment;
  /** Null if the group has no subject: the student can then move to any group. */
  subjectId: string | null;
  studentName: string;
  onTransferred: () => void;
  onClose: () => void;
}

const REASON_LENGTH = 500;

export function TransferEnrollmentDialog({
  enrollment: { subscriptionId, group: from, semester },
  subjectId,
  studentName: student,
  onTransferred,
  onClose,
}: TransferEnrollmentDialogProps) {
  const t = useVerticalT();
  const groups = useOperation(() => api.groups.list({ asShown: true }), [], {
    failed: 'transfer.err_load_groups',
    silent: true,
  });
  const targets = useMemo(() => {
    const eligible = (groups.data ?? [])
      .filter(group => group.id !== from.id && (!subjectId || group.subjectId === subjectId))
      .sort(orderBy(({ name }) => name));
    return endedLast(eligible, t)
      .map(group => targetOf(group, t))
      .sort(orderBy(({ group }) => group));
  }, [groups.data, from.id, subjectId, t]);

  const seat = useSeating('transfer');
  const form = useForm({
    initial: { targetGroupId: '', reason: '' },
    rules: ({ targetGroupId }) => ({ targetGroupId: !targetGroupId && 'transfer.err_target_required' }),
    save: ({ targetGroupId, reason }) =>
      seat(
        alsoIn =>
          api.subscriptions.transfer({ subscriptionId, targetGroupId, reason: textOrNull(reason), alsoIn }),
        student,
      ),
    inline: true,
    done: ({ groupId }) => ({
      key: 'transfer.toast_success',
      params: { student, group: targets.find(({ value }) => value === groupId)?.label ?? '' },
    }),
    failed: 'transfer.err_failed',
    close: onClose,
    after: onTransferred,
  });

  const groupOf = (id: string) => groups.data?.find(group => group.id === id);
  const [old, target] = [groupOf(from.id), groupOf(form.values.targetGroupId)];
  const missesUntil = old && target && leavesBefore(old, target);
  return (
    <FormDialog
      form={{ ...form, error: form.error ?? groups.error, close: form.busy ? undefined : onClose }}
      title={t('transfer.title')}
      description={t('transfer.subtitle', {
        student,
        fromGroup: joinedName({ ...withBranch(from), semester }, t),
      })}
      submitLabel={t('transfer.submit_btn')}
      busyLabel={t('transfer.submitting')}
      submitDisabled={!form.values.targetGroupId}
    >
      <Field
        label={t('transfer.target_label')}
        hint={
          missesUntil ? (
            <span className="text-warning-ink">
              {t('transfer.leaves_early', { date: isolated(formatDay(missesUntil)) })}
            </span>
          ) : (
            !groups.loading && targets.length === 0 && t('transfer.no_eligible_groups')
          )
        }
      >
        {/* Not disabled while loading, or it wouldn't get the focus when the dialog opens. */}
        <SearchSelect
          {...form.bind('targetGroupId')}
          options={targets}
          pending={groups.loading && t('transfer.loading_groups')}
          placeholder={t('transfer.target_placeholder')}
        />
      </Field>
      <Field label={t('transfer.reason_label')} hint={t('transfer.reason_help')}>
        <Textarea
          {...form.bind('reason')}
          rows={2}
          maxLength={REASON_LENGTH}
          placeholder={t('transfer.reason_placeholder')}
        />
      </Field>
    </FormDialog>
  );
}

/** Unlike elsewhere, a capacity of 0 means full here. The host uses the same rule for transfers. */
function targetOf(group: GroupWithRelations, t: Translate): SearchOption {
  const { teacher, occupancyCount, capacity } = group;
  const seats = `${occupancyCount}/${capacity}`;
  const isFull = occupancyCount >= capacity;
  return {
    ...optionOf(group),
    figures: isFull ? `(${seats} · ${t('transfer.full_marker')})` : `(${seats})`,
    group: teacher?.name ?? '—',
    disabled: isFull,
  };
}
