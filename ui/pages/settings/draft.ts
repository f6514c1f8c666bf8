/*
 * Joins the loaded centre settings and one form over them into a single draft, which saves only
 * what changed.
 */
import { saveCenterSettings, useCenterSettings } from '../../shell/data/centre-settings.ts';
import { useForm } from '../../shell/data/form.ts';

export type SettingsDraft = ReturnType<typeof useSettingsDraft>;

/** The centre's main settings, with the unsaved changes from all tabs. */
export function useSettingsDraft() {
  const { settings, ...load } = useCenterSettings();
  const form = useForm({
    initial: settings,
    follows: true,
    // Refuses letters of any script, but only in a changed number, so an older entry with a note
    // doesn't block other changes.
    rules: ({ eWalletNumber }) => ({
      eWalletNumber: /\p{L}/u.test(eWalletNumber) && 'common.err_phone_invalid',
    }),
    checkedIfChanged: ['eWalletNumber'],
    async save(_, changes) {
      const stored = await saveCenterSettings(changes);
      load.setData(() => stored);
    },
    done: 'settings.toast.saved',
    failed: 'settings.toast.save_failed',
  });
  // The later spread wins, so busy is set again to the form's.
  return { ...form, ...load, busy: form.busy, stored: settings };
}
