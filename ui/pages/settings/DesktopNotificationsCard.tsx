import { BellRing, LoaderCircle } from 'lucide-react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import { Card, SwitchRow } from '../../shell/kit/index.ts';

/** On by default, even if the choice can't be read. */
const loadEnabled = () =>
  api.desktopPush.getPrefs().then(
    prefs => Boolean(prefs.enabled),
    () => true,
  );

export function DesktopNotificationsCard() {
  const { t } = useLanguage();
  const enabled = useOperation(loadEnabled, []);
  const change = useAction((on: boolean) => api.desktopPush.setPrefs({ enabled: on }), {
    failed: 'settings.notifications.save_failed',
    after: prefs => enabled.setData(() => prefs.enabled),
  });
  const busy = enabled.loading || change.busy;

  return (
    <Card
      icon={BellRing}
      title={t('settings.notifications.title')}
      description={t('settings.notifications.description')}
    >
      <SwitchRow
        label={
          <>
            {t('settings.notifications.toggle_label')}
            {busy && <LoaderCircle className="spin ms-2 inline" />}
          </>
        }
        hint={t('settings.notifications.toggle_hint')}
        checked={enabled.data ?? true}
        onChange={change}
        disabled={busy}
      />
    </Card>
  );
}
