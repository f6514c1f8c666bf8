import { saveCenterSettings, useCenterSettings } from '../../shell/data/centre-settings.ts';
import { useDrafts } from '../../shell/data/drafts.tsx';
import type { Message } from '../../shell/data/errors.ts';
import { useForm } from '../../shell/data/form.ts';

export type SettingsDraft = ReturnType<typeof useSettingsDraft>;

/** The centre's main settings, with the unsaved changes from all tabs. */
export function useSettingsDraft() {
  const { settings, ...load } = useCenterSettings();
  const drafts = useDrafts();

  /** The unsaved cards that have their own save button. */
  const unsavedCards = () => drafts.unsaved.filter(({ title }) => title);

  function savedMessage(): Message {
    const names = unsavedCards()
      .map(({ title }) => title)
      .join(' · ');
    return names
      ? { key: 'settings.toast.saved_but', params: { names }, tone: 'warning' }
      : 'settings.toast.saved';
  }

  const form = useForm({
    initial: settings,
    follows: true,
    async save(_, changes) {
      const stored = await saveCenterSettings(changes);
      load.setData(() => stored);
    },
    done: savedMessage,
    failed: 'settings.toast.save_failed',
  });

  /** After saving, leads to a card that is still unsaved. `saveChanges` doesn't: a test mail follows it. */
  async function submit() {
    if (await form.submit()) unsavedCards()[0]?.lead();
  }

  return { ...form, ...load, busy: form.busy, submit, stored: settings };
}
