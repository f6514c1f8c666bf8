import { type CenterSettings, LEAD_TIME, SETTINGS_DEFAULTS } from '../../../common/centre-settings.ts';
import {
  loadCenterSettings,
  overDefaults,
  saveCenterSettings,
  useCenterSettings,
} from '../../shell/data/centre-settings.ts';
import { useRecordDraft } from '../../shell/data/record-draft.ts';

export type SettingsDraft = ReturnType<typeof useSettingsDraft>;

/** The centre's main record with what was changed on any of the tabs. */
export function useSettingsDraft() {
  const { settings, ...load } = useCenterSettings();
  const draft = useRecordDraft(settings, {
    read: () => loadCenterSettings().then(overDefaults),
    async write(record) {
      const minutes = heldLeadTime(record.onlineReminderLeadTimeMinutes);
      const value: CenterSettings = { ...record, onlineReminderLeadTimeMinutes: minutes };
      await saveCenterSettings(value);
      load.setData(() => value);
    },
  });
  return { ...load, ...draft, stored: settings };
}

/** Other programs write the record too, so the field's own bounds are not enough. */
function heldLeadTime(minutes: number) {
  if (!Number.isFinite(minutes)) return SETTINGS_DEFAULTS.onlineReminderLeadTimeMinutes;
  return Math.min(LEAD_TIME.max, Math.max(LEAD_TIME.min, minutes));
}
