import { SlidersHorizontal } from 'lucide-react';
import { LEAD_TIME, SETTINGS_DEFAULTS } from '../../../common/centre-settings.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { plainOptions } from '../../shell/data/options.ts';
import { Card, Field, FieldRow, Input, Ltr, NumberInput, Select, SwitchRow } from '../../shell/kit/index.ts';
import type { SettingsDraft } from './draft.ts';
import { LocationCheck } from './LocationCheck.tsx';
import { NumberSetting } from './NumberSetting.tsx';
import { Section } from './Section.tsx';

const TIMEZONES = Object.entries({ 'Africa/Cairo': 2, 'Asia/Riyadh': 3, 'Europe/London': 0 }).map(
  ([value, offset]) => ({ value, label: <Ltr>{`${value} (UTC+${offset})`}</Ltr> }),
);
const DATE_FORMATS = plainOptions('MMM dd, yyyy', 'dd/MM/yyyy', 'yyyy-MM-dd');

type Props = { draft: SettingsDraft };

export function GeneralCard({ draft }: Props) {
  const t = useVerticalT();
  return (
    <Card
      icon={SlidersHorizontal}
      title={t('settings.general.title')}
      description={t('settings.general.description')}
    >
      <Region draft={draft} />
      <Section
        title={t('settings.general.phone_validation')}
        help={t('settings.general.phone_validation_help')}
      >
        <FieldRow>
          <Field label={t('settings.general.phone_min')}>
            <NumberSetting draft={draft} name="phoneMinLength" range="≥ 1" />
          </Field>
          <Field label={t('settings.general.phone_max')}>
            <NumberSetting draft={draft} name="phoneMaxLength" range="≥ 1" />
          </Field>
        </FieldRow>
      </Section>
      <AntiSharing draft={draft} />
      <LocationCheck draft={draft} />
      <Section>
        <SwitchRow
          label={t('settings.general.booking_otp')}
          hint={t('settings.general.booking_otp_help')}
          {...draft.bindChecked('bookingEmailOtpRequired')}
        />
      </Section>
      <Reminders draft={draft} />
      <Section
        title={t('settings.general.interface_language')}
        help={t('settings.general.interface_language_help')}
      />
    </Card>
  );
}

function Region({ draft }: Props) {
  const t = useVerticalT();
  return (
    <Section>
      <FieldRow>
        <Field label={t('settings.general.default_country_code')} hint={t('settings.not_applied')}>
          <Input {...draft.bind('defaultCountryCode')} dir="ltr" />
        </Field>
        <Field label={t('settings.general.timezone')} hint={t('settings.not_applied')}>
          <Select
            {...draft.bind('timezone')}
            options={TIMEZONES}
            placeholder={t('settings.general.select_timezone')}
          />
        </Field>
        <Field label={t('settings.general.date_format')} hint={t('settings.not_applied')}>
          <Select
            {...draft.bind('dateFormat')}
            options={DATE_FORMATS}
            placeholder={t('settings.general.select_date_format')}
          />
        </Field>
      </FieldRow>
    </Section>
  );
}

function AntiSharing({ draft }: Props) {
  const t = useVerticalT();
  return (
    <Section
      title={t('settings.general.attendance_anti_share')}
      help={t('settings.general.attendance_anti_share_help')}
    >
      <SwitchRow
        label={t('settings.general.attendance_require_session_code')}
        hint={t('settings.general.attendance_require_session_code_help')}
        {...draft.bindChecked('attendanceRequireSessionCode')}
      />
      <FieldRow>
        <Field label={t('settings.general.attendance_cooldown_min')}>
          <NumberSetting
            draft={draft}
            name="attendanceFingerprintCooldownMinutes"
            unit="minutes"
            range="1–1440"
          />
        </Field>
        <Field
          label={t('settings.general.attendance_late_threshold_min')}
          hint={t('settings.general.attendance_late_threshold_help')}
        >
          <NumberSetting draft={draft} name="attendanceLateThresholdMinutes" unit="minutes" range="0–240" />
        </Field>
      </FieldRow>
    </Section>
  );
}

function Reminders({ draft: { values, set, bind } }: Props) {
  const t = useVerticalT();
  return (
    <Section
      title={t('settings.general.online_reminder_lead')}
      help={t('settings.general.online_reminder_lead_help')}
    >
      <FieldRow>
        <NumberInput
          {...bind('onlineReminderLeadTimeMinutes')}
          {...LEAD_TIME}
          unit="minutes"
          held
          empty={LEAD_TIME.min}
          aria-label={t('settings.general.online_reminder_lead')}
          affix={t('settings.general.online_reminder_lead_unit')}
          value={values.onlineReminderLeadTimeMinutes ?? SETTINGS_DEFAULTS.onlineReminderLeadTimeMinutes}
          onChange={minutes => set({ onlineReminderLeadTimeMinutes: minutes ?? LEAD_TIME.min })}
        />
      </FieldRow>
      <SwitchRow
        label={t('settings.general.online_final_reminder')}
        hint={t('settings.general.online_final_reminder_help')}
        checked={values.onlineFinalReminderEnabled !== false}
        onChange={onlineFinalReminderEnabled => set({ onlineFinalReminderEnabled })}
      />
    </Section>
  );
}
