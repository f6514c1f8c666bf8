import { Video } from 'lucide-react';
import { LEAD_TIME } from '../../../common/centre-settings.ts';
import { textOrNull } from '../../../common/input.ts';
import { scheduledSlot } from '../../../common/occurrences.ts';
import type { MeetingFields } from '../../../host/lib/lessons/meeting.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { useAction } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { Button, Field, FormDialog, LinkInput, NumberInput } from '../../shell/kit/index.ts';
import type { LessonChangeProps } from './lesson-change.tsx';
import { TitleWithIcon } from './TitleWithIcon.tsx';

export function MeetingOverrideDialog({ occurrence, onChanged, onClose }: LessonChangeProps) {
  const t = useVerticalT();
  const { groupName, originalDate, originalStartTime, override } = occurrence;
  const stored = {
    link: override?.meetingUrlOverride ?? '',
    leadTime: override?.leadTimeOverrideMinutes ?? null,
  };

  const record = ({ link, leadTime }: typeof stored) =>
    ({
      meetingUrlOverride: textOrNull(link),
      leadTimeOverrideMinutes: leadTime,
    }) satisfies MeetingFields;
  const save = (changes: Partial<ReturnType<typeof record>>) =>
    api.lessons.setMeetingOverride({ ...scheduledSlot(occurrence), ...changes });
  const ending = {
    failed: 'schedule.meeting_override.toast.save_failed',
    close: onClose,
    after: onChanged,
  } as const;
  const form = useForm({
    initial: stored,
    record,
    save: (_, changes) => save(changes),
    done: 'schedule.meeting_override.toast.saved',
    ...ending,
  });
  const clear = useAction(() => save(record({ link: '', leadTime: null })), {
    done: 'schedule.meeting_override.toast.cleared',
    ...ending,
  });
  const busy = form.busy || clear.busy;

  return (
    <FormDialog
      form={{ ...form, busy }}
      title={
        <TitleWithIcon icon={Video} tone="info">
          {t('schedule.meeting_override.title')}
        </TitleWithIcon>
      }
      description={t('schedule.meeting_override.subtitle', {
        group: groupName,
        date: isolated(originalDate),
        time: originalStartTime,
      })}
      actions={
        (stored.link || stored.leadTime !== null) && (
          <Button
            variant="danger-quiet"
            className="order-first me-auto"
            disabled={busy}
            onClick={() => clear()}
          >
            {t('schedule.meeting_override.clear')}
          </Button>
        )
      }
    >
      <Field label={t('schedule.meeting_override.url_label')} hint={t('schedule.meeting_override.url_help')}>
        <LinkInput {...form.bind('link')} placeholder={t('schedule.meeting_override.url_placeholder')} />
      </Field>
      <Field
        label={t('schedule.meeting_override.lead_time_label')}
        hint={t('schedule.meeting_override.lead_time_help')}
      >
        <NumberInput
          {...form.bind('leadTime')}
          {...LEAD_TIME}
          unit="minutes"
          held
          placeholder="60"
          affix={t('schedule.meeting_override.lead_time_unit')}
        />
      </Field>
    </FormDialog>
  );
}
