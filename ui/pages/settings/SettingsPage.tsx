import { Save, Settings } from 'lucide-react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Button, PageHeader, Tabs } from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { UpdatesCard } from '../../shell/layout/updates.tsx';
import { useTabInAddress } from '../../shell/layout/useTabInAddress.ts';
import { BranchesTab } from '../branches/index.ts';
import { CenterModeCard } from './CenterModeCard.tsx';
import { DesktopNotificationsCard } from './DesktopNotificationsCard.tsx';
import { type SettingsDraft, useSettingsDraft } from './draft.ts';
import { EmailsCard } from './EmailsCard.tsx';
import { GeneralCard } from './GeneralCard.tsx';
import { IntegrationsTab } from './IntegrationsTab.tsx';
import { PaymentGatesCard } from './PaymentGatesCard.tsx';
import { PublicLinksCard } from './PublicLinksCard.tsx';

const TABS = [
  { id: 'general', label: 'settings.tabs.general', Content: GeneralTab },
  { id: 'branches', label: 'settings.tabs.branches', Content: BranchesTab },
  { id: 'paymentGates', label: 'settings.tabs.payment_gates', Content: PaymentGatesCard },
  { id: 'integrations', label: 'settings.tabs.integrations', Content: IntegrationsTab },
  { id: 'emails', label: 'settings.tabs.emails', Content: EmailsCard },
] as const;

export default function SettingsPage() {
  const { t } = useLanguage();
  const draft = useSettingsDraft();
  const [tab, setTab] = useTabInAddress(TABS);

  return (
    <>
      <PageHeader
        title={t('settings.page_title')}
        subtitle={t('settings.page_subtitle')}
        icon={Settings}
        tone="neutral"
        actions={
          <Button
            variant="primary"
            icon={Save}
            busy={draft.busy}
            disabled={!draft.current || tab.id === 'integrations'} // its cards have buttons of their own
            onClick={draft.submit}
          >
            {t(draft.loading ? 'common.loading' : draft.busy ? 'settings.saving' : 'settings.save_btn')}
          </Button>
        }
      />
      <Pending operation={draft} placeholder={null} failure={t('settings.not_loaded')} />
      <Tabs value={tab.id} onChange={setTab} tabs={TABS.map(({ id, label }) => ({ id, label: t(label) }))}>
        <div className="grid grid-cols-1 gap-4">
          <tab.Content draft={draft} />
        </div>
      </Tabs>
    </>
  );
}

function GeneralTab({ draft }: { draft: SettingsDraft }) {
  return (
    <>
      <GeneralCard draft={draft} />
      <PublicLinksCard />
      <CenterModeCard />
      <UpdatesCard />
      <DesktopNotificationsCard />
    </>
  );
}
