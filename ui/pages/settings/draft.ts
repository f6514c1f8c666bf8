import { useState } from 'react';
import { type CenterSettings, LEAD_TIME, SETTINGS_DEFAULTS } from '../../../common/centre-settings.ts';
import { saveCenterSettings, useCenterSettings } from '../../shell/data/centre-settings.ts';
import { fieldsOver } from '../../shell/data/form.ts';
import { useUnsaved } from '../../shell/data/unsaved.ts';

export type SettingsDraft = ReturnType<typeof useSettingsDraft>;

/** The centre's main record with what was changed on any of the tabs, saved whole. */
export function useSettingsDraft() {
  const { settings, ...load } = useCenterSettings();
  const [changes, setChanges] = useState<Partial<CenterSettings>>({});
  const saved = useUnsaved(changes);
  const fields = fieldsOver({ ...settings, ...changes }, more => setChanges(last => ({ ...last, ...more })));

  async function save() {
    const onlineReminderLeadTimeMinutes = heldLeadTime(fields.values.onlineReminderLeadTimeMinutes);
    await saveCenterSettings({ ...fields.values, onlineReminderLeadTimeMinutes });
    saved.current = changes;
  }

  return { ...load, ...fields, save };
}

/** Other programs write the record too, so the field's own bounds are not enough. */
function heldLeadTime(minutes: number) {
  if (!Number.isFinite(minutes)) return SETTINGS_DEFAULTS.onlineReminderLeadTimeMinutes;
  return Math.min(LEAD_TIME.max, Math.max(LEAD_TIME.min, minutes));
}
