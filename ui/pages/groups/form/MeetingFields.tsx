import { LEAD_TIME } from '../../../../common/centre-settings.ts';
import { useLanguage, useVerticalT } from '../../../shell/contexts/language.tsx';
import { openInBrowser } from '../../../shell/data/browser.ts';
import { useCenterSettings } from '../../../shell/data/centre-settings.ts';
import type { FormState } from '../../../shell/data/form.ts';
import { useAction } from '../../../shell/data/operations.ts';
import { Button, Field, FieldRow, Input, LinkInput, NumberInput, Select } from '../../../shell/kit/index.ts';
import { minutesUntilNextLesson, REMINDER_MARGIN_MINUTES, withLink } from './meeting.ts';
import type { GroupValues } from './values.ts';
import { onlineDays } from './week.ts';

export interface MeetingFieldsProps {
  form: FormState<GroupValues>;
  /** Saving creates a Zoom meeting. */
  getsMeeting: boolean;
  /** Another group, which has a Zoom lesson at the same time. */
  onZoom?: string;
}

export function MeetingFields({ form, getsMeeting, onZoom }: MeetingFieldsProps) {
  const t = useVerticalT();
  const { values, bind, set } = form;
  const usualLead = useCenterSettings().settings.onlineReminderLeadTimeMinutes;
  const link = values.meetingUrl.trim();
  const test = useAction(openInBrowser);
  const testButton = /^https?:\/\//i.test(link) && (
    <Button variant="link" size="sm" className="flex-none" onClick={() => test(link)}>
      {t('groups.form.meeting_url_test')}
    </Button>
  );
  return (
    <section className="well form">
      <Field label={t('groups.form.meeting_provider_label')} hint={t('groups.form.meeting_provider_help')}>
        <Select
          {...bind('meetingProvider')}
          options={[
            { value: 'manual', label: t('groups.form.meeting_provider_manual') },
            { value: 'zoom', label: 'Zoom' },
            { value: 'teams', label: 'Microsoft Teams' },
          ]}
        />
      </Field>
      <Field
        label={t('groups.form.meeting_url_label')}
        required={values.deliveryMode === 'online' && !getsMeeting}
        hint={getsMeeting && t('groups.form.meeting_url_made')}
      >
        <LinkInput
          {...bind('meetingUrl')}
          onChange={typed => set(withLink(values, typed, form.base))}
          placeholder={t('groups.form.meeting_url_placeholder')}
          affix={testButton}
        />
      </Field>
      {onZoom && <p className="banner tone-warning">{t('groups.form.zoom_taken', { name: onZoom })}</p>}
      <FieldRow>
        <Field label={t('groups.form.meeting_password_label')}>
          <Input
            {...bind('meetingPassword')}
            autoComplete="off"
            placeholder={t('groups.form.meeting_password_placeholder')}
          />
        </Field>
        <Field
          label={t('groups.form.meeting_id_label')}
          required={values.meetingProvider === 'zoom' && !getsMeeting}
          hint={t('groups.form.meeting_id_help')}
        >
          <Input
            {...bind('meetingId')}
            onChange={typed => set({ meetingId: typed.replace(/\s/g, '') })}
            placeholder={t('groups.form.meeting_id_placeholder')}
          />
        </Field>
      </FieldRow>
      {link && <CutoffHint values={values} lead={values.leadTimeOverrideMinutes ?? usualLead} />}
      <Field
        label={t('groups.form.lead_time_override_label')}
        hint={t('groups.form.lead_time_override_help')}
      >
        <div className="flex items-center gap-3">
          <NumberInput
            {...bind('leadTimeOverrideMinutes')}
            {...LEAD_TIME}
            unit="minutes"
            held
            className="w-23 flex-none"
            placeholder={String(usualLead)}
          />
          <span className="muted text-sm">{t('groups.form.lead_time_override_unit')}</span>
        </div>
      </Field>
    </section>
  );
}

/** Says whether the link comes in time for the next lesson's reminder. */
function CutoffHint({ values, lead }: { values: GroupValues; lead: number }) {
  const { t } = useLanguage();
  const minutes = minutesUntilNextLesson(onlineDays(values));
  if (minutes === undefined) return null;
  const cutoff = lead + REMINDER_MARGIN_MINUTES;
  return minutes >= cutoff ? (
    <p className="banner tone-success">{t('groups.form.cutoff_ok', { minutes, lead })}</p>
  ) : (
    <p className="banner tone-warning">{t('groups.form.cutoff_late', { minutes, cutoff })}</p>
  );
}
