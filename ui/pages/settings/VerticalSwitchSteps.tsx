/*
 * Shows what a switch between the two modes does to a centre: the steps' progress, the
 * consequences, the last warning and the result. Everything here is stateless and only turns the
 * given values into text; the eligibility is decided elsewhere. Three cases run through it: an
 * unlimited switch shows no record counts, one in the free window shows counts but no cooldown,
 * and a standard one shows both. The closing part reads SwitchOutcome, the numbers of the finished
 * switch, and not the preview.
 */
import { ArrowRight, CircleCheck } from 'lucide-react';
import type { ReactNode } from 'react';
import type { Vertical } from '../../../db/schema/tenancy.ts';
import type { Eligibility } from '../../../host/lib/vertical-switch.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { Banner, IconTile, StatusBadge } from '../../shell/kit/index.ts';
import { MODE_ICONS, modeName, otherMode } from './modes.ts';

/**
 * Feeds only the text about the days left: a centre created 3 days ago reads 4. Whether the window
 * is open comes in as freeWindow, so a change here alters the wording and not the window.
 */
const FREE_DAYS = 7;
/**
 * The order is the order on the screen. Each name is both a key of archivePreview and the end of a
 * text key, so a new one needs its text too.
 */
const ENTITIES = ['students', 'groups', 'subjects', 'teachers', 'products'] as const;

/**
 * Adds up whatever the record holds, including kinds that ENTITIES doesn't list. The starting 0
 * makes an empty record give 0.
 */
const total = (counts: Record<string, number>) => Object.values(counts).reduce((sum, n) => sum + n, 0);

/** A switch that asks for the phrase and starts the cooldown. */
export const isStandard = ({ unlimited, freeWindow }: Eligibility) => !unlimited && !freeWindow;

/**
 * The position counts from 0: at 1 of three steps the first bar is faint, the second full and the
 * third grey. The step names serve as React keys, so they must differ.
 */
export const StepMarker = ({ steps, position }: { steps: readonly string[]; position: number }) => (
  <div className="flex gap-1" aria-hidden>
    {steps.map((step, i) => (
      <span
        key={step}
        className={`h-1 flex-1 rounded-full ${i === position ? 'bg-primary' : i < position ? 'bg-primary/40' : 'bg-line'}`}
      />
    ))}
  </div>
);

export function Consequences({ current, eligibility }: { current: Vertical; eligibility: Eligibility }) {
  const { t } = useLanguage();
  return (
    <>
      <div className="flex flex-wrap items-center justify-center gap-3">
        <ModePill mode={current} />
        <ArrowRight />
        <ModePill mode={otherMode(current)} highlighted />
      </div>
      {eligibility.unlimited ? (
        <Panel tone="info" title={t('settings.vertical.switch.unlimited_title')}>
          {t('settings.vertical.switch.unlimited_body')}
        </Panel>
      ) : (
        <AffectedRecords {...eligibility} />
      )}
    </>
  );
}

/**
 * Consequences has already dealt with the unlimited case, so a missing free window here means the
 * same as isStandard, and the cooldown hint appears. The archive panel is shown even for a total
 * of 0, while the breakdown leaves out its empty lines.
 */
function AffectedRecords({
  freeWindow,
  freeWindowReason,
  daysSinceCreated,
  activeStudentCount,
  archivePreview,
  restoreCounts,
  restoreAvailable,
}: Eligibility) {
  const t = useVerticalT();
  return (
    <>
      {freeWindow && (
        <Panel tone="info" title={t('settings.vertical.switch.free_window_title')}>
          {freeWindowReason === 'new_tenant'
            ? t('settings.vertical.switch.free_window_new_tenant', { days: FREE_DAYS - daysSinceCreated })
            : t('settings.vertical.switch.free_window_few_students', { n: activeStudentCount })}
        </Panel>
      )}
      <Panel tone="warning" title={t('settings.vertical.switch.archive_title', { n: total(archivePreview) })}>
        {t('settings.vertical.switch.archive_body')}
      </Panel>
      <div className="grid gap-1 rounded-lg bg-surface-2 p-3">
        <h3 className="font-semibold">{t('settings.vertical.switch.archive_breakdown')}</h3>
        {ENTITIES.map(entity => (
          <CountLine
            key={entity}
            label={t(`settings.vertical.entity.${entity}`)}
            count={archivePreview[entity]}
          />
        ))}
      </div>
      {restoreAvailable && (
        <Panel tone="info" title={t('settings.vertical.switch.restore_title', { n: total(restoreCounts) })}>
          {t('settings.vertical.switch.restore_body')}
        </Panel>
      )}
      {!freeWindow && <p className="hint">{t('settings.vertical.switch.cooldown_hint')}</p>}
    </>
  );
}

export function FinalWarning({ target, eligibility }: { target: Vertical; eligibility: Eligibility }) {
  const { t } = useLanguage();
  // An unlimited switch counts as 0, which drops the archive line, just as Consequences shows no
  // counts for it. The line about the target has no condition, so the list is never empty.
  const n = eligibility.unlimited ? 0 : total(eligibility.archivePreview);
  return (
    <Panel tone="warning" title={t('settings.vertical.switch.final_warning_title')}>
      <ul className="list-disc ps-4">
        {n > 0 && <li>{t('settings.vertical.switch.final_archive', { n })}</li>}
        {isStandard(eligibility) && <li>{t('settings.vertical.switch.final_cooldown')}</li>}
        <li>{t('settings.vertical.switch.final_target', { target: t(modeName(target)) })}</li>
      </ul>
    </Panel>
  );
}

export interface SwitchOutcome {
  archivedRows: number;
  restoredRows: number;
  cooldownStarted: boolean;
}

export function Outcome({ archivedRows, restoredRows, cooldownStarted }: SwitchOutcome) {
  const { t } = useLanguage();
  // A count of 0 leaves false in the list, and the filter removes it before joining. The dot
  // therefore stands only between two texts: 5 archived and 0 restored give the first text alone.
  const counts = [
    archivedRows > 0 && t('settings.vertical.switch.done_archived', { n: archivedRows }),
    restoredRows > 0 && t('settings.vertical.switch.done_restored', { n: restoredRows }),
  ];
  return (
    <div className="grid justify-items-center gap-1 py-4 text-center" role="status">
      <IconTile icon={CircleCheck} tone="success" size="lg" />
      <p className="mt-2 font-semibold">{t('settings.vertical.switch.done_title')}</p>
      <p className="muted">{counts.filter(Boolean).join(' · ')}</p>
      {cooldownStarted && <p className="muted">{t('settings.vertical.switch.done_cooldown')}</p>}
    </div>
  );
}

function ModePill({ mode, highlighted }: { mode: Vertical; highlighted?: boolean }) {
  const { t } = useLanguage();
  return (
    <StatusBadge icon={MODE_ICONS[mode]} variant={highlighted ? 'info' : 'neutral'}>
      {t(modeName(mode))}
    </StatusBadge>
  );
}

/**
 * For a count of 0 this returns false, which React renders as nothing.
 */
const CountLine = ({ label, count }: { label: string; count: number }) =>
  count > 0 && (
    <p className="flex justify-between">
      <span className="muted">{label}</span>
      <span className="num font-medium">{count}</span>
    </p>
  );

interface PanelProps {
  tone: 'info' | 'warning';
  title: string;
  children: ReactNode;
}

const Panel = ({ tone, title, children }: PanelProps) => (
  <Banner tone={tone}>
    <p className="font-semibold">{title}</p>
    {children}
  </Banner>
);
