import { ArrowRight, BookOpen, Check, Rocket, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useNavigate } from 'react-router-dom';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { openInBrowser } from '../../shell/data/browser.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import { readStored, store } from '../../shell/data/preferences.ts';
import { Button, Card, cx, FillBar, IconButton } from '../../shell/kit/index.ts';
import {
  CHECKLIST_DISMISSED,
  GUIDE_URLS,
  SETUP_STEP_ROUTES,
  SETUP_STEPS,
  type SetupStep,
} from './getting-started.ts';
import { loadSetupProgress } from './setup-progress.ts';

/** For administrators of a new centre: once there is a group, it is dismissed for good. */
export function GettingStartedCard() {
  const { t, language } = useLanguage();
  const { isAdmin } = useAuthz();
  const [dismissed, setDismissed] = useState(() => readStored(CHECKLIST_DISMISSED) === '1');
  const isWanted = isAdmin && !dismissed;
  const progress = useOperation(() => (isWanted ? loadSetupProgress() : undefined), [isWanted]).data;
  const openGuide = useAction(() => openInBrowser(GUIDE_URLS[language]));

  if (progress?.groupCount && !dismissed) setDismissed(true);
  useEffect(() => {
    if (dismissed) store(CHECKLIST_DISMISSED, '1');
  }, [dismissed]);
  if (!progress) return null;

  const done = SETUP_STEPS.filter(step => progress.done[step]).length;
  const current = SETUP_STEPS.find(step => !progress.done[step]);
  const subtitle = t('dashboard.getting_started.subtitle', { done, total: SETUP_STEPS.length });
  return (
    <Card
      icon={Rocket}
      tone="primary"
      title={t('dashboard.getting_started.title')}
      description={subtitle}
      actions={
        <IconButton
          icon={X}
          size="sm"
          label={t('dashboard.getting_started.dismiss')}
          onClick={() => setDismissed(true)}
        />
      }
    >
      <FillBar size="md" value={done} max={SETUP_STEPS.length} label={subtitle} />
      <ol className="my-3">
        {SETUP_STEPS.map(step => (
          <Step key={step} step={step} isDone={progress.done[step]} isCurrent={step === current} />
        ))}
      </ol>
      <Button variant="link" size="sm" icon={BookOpen} onClick={openGuide}>
        {t('dashboard.getting_started.guide')}
      </Button>
    </Card>
  );
}

function Step({ step, isDone, isCurrent }: { step: SetupStep; isDone: boolean; isCurrent: boolean }) {
  const t = useVerticalT();
  const navigate = useNavigate();
  const tone = isDone ? 'success' : isCurrent ? 'primary' : 'neutral';
  return (
    <li
      aria-current={isCurrent && 'step'}
      className={cx('flex items-center gap-3 rounded-md px-3 py-2', isCurrent && 'bg-selected')}
    >
      <span className={`avatar sm tone-${tone}`}>{isDone ? <Check /> : SETUP_STEPS.indexOf(step) + 1}</span>
      <div className="flex-1">
        <p className={isDone ? 'faint line-through' : 'font-medium'}>
          {t(`dashboard.getting_started.steps.${step}.title`)}
        </p>
        {isCurrent && <p className="muted text-sm">{t(`dashboard.getting_started.steps.${step}.hint`)}</p>}
      </div>
      {!isDone && (
        <Button
          size="sm"
          variant={isCurrent ? 'primary' : 'link'}
          aria-label={`${t('dashboard.getting_started.go')}: ${t(`dashboard.getting_started.steps.${step}.title`)}`}
          onClick={() => navigate(SETUP_STEP_ROUTES[step])}
        >
          {t('dashboard.getting_started.go')}
          {isCurrent && <ArrowRight />}
        </Button>
      )}
    </li>
  );
}
