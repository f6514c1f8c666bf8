import { ArrowLeftRight } from 'lucide-react';
import { useState } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { Button, Card, IconTile, StatusBadge } from '../../shell/kit/index.ts';
import { MODE_ICONS, modeName, otherMode } from './modes.ts';
import { Section } from './Section.tsx';
import { VerticalSwitch } from './VerticalSwitch.tsx';

export function CenterModeCard() {
  const { t } = useLanguage();
  const { role } = useAuthz();
  const { vertical, summary, loading } = useVertical();
  const [switching, setSwitching] = useState(false);
  if (loading) return null;

  return (
    <Card
      icon={ArrowLeftRight}
      title={t('settings.vertical.title')}
      description={t('settings.vertical.description')}
    >
      <div className="flex items-start gap-3">
        <IconTile icon={MODE_ICONS[vertical]} tone="primary" size="lg" />
        <div>
          <p className="flex flex-wrap items-center gap-2 font-semibold">
            {t(modeName(vertical))}
            <StatusBadge variant="success">{t('settings.vertical.current')}</StatusBadge>
          </p>
          <p className="hint">{t(`settings.vertical.mode.${vertical}.description`)}</p>
        </div>
      </div>
      <Section title={t('settings.vertical.switching.title')} help={t('settings.vertical.switching.body')}>
        {summary && summary.changedCount > 0 && (
          <p className="hint">{t('settings.vertical.switching.history', { n: summary.changedCount })}</p>
        )}
        {role === 'super_admin' && (
          <div>
            <Button icon={MODE_ICONS[otherMode(vertical)]} onClick={() => setSwitching(true)}>
              {t('settings.vertical.switch_to', { target: t(modeName(otherMode(vertical))) })}
            </Button>
          </div>
        )}
      </Section>
      {switching && (
        <VerticalSwitch
          current={vertical}
          onClose={() => setSwitching(false)}
          onSwitched={() => location.reload()}
        />
      )}
    </Card>
  );
}
