import { ArrowDownToLine, CircleArrowUp, RefreshCw, RotateCw, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { UpdateState } from '../../../host/lib/installation/updater.ts';
import { useLanguage, useVerticalT, type VerticalT } from '../contexts/language.tsx';
import { api, subscribe } from '../data/api.ts';
import { errToMessage } from '../data/errors.ts';
import { useAction } from '../data/operations.ts';
import { formatSystemDateTime } from '../display/instants.ts';
import { Button, Card, Details, FillBar, IconButton, Ltr } from '../kit/index.ts';
import { useMayEnd } from './LeavingGuard.tsx';

/** No toast after a failure, since the card shows it with the host's state. */
const QUIETLY = { tell: () => {} };

/** Shown on every page when there is a new version, while it is downloaded, and when it is ready. */
export function UpdateToast() {
  const { t, dir } = useLanguage();
  const state = useUpdateState();
  const install = useInstall();
  const [dismissed, setDismissed] = useState(false);
  const status = state?.status;

  useEffect(() => {
    if (state?.status === 'available' || state?.status === 'downloaded') setDismissed(false);
  }, [state]);

  if (dismissed || (status !== 'available' && status !== 'downloading' && status !== 'downloaded'))
    return null;
  const percent = state?.progress?.percent ?? 0;
  const version = state?.available?.version ?? '';
  const Icon = { available: CircleArrowUp, downloading: ArrowDownToLine, downloaded: RotateCw }[status];
  return (
    <aside
      key={status}
      dir={dir}
      className="toast tone-info fixed end-6 bottom-6 z-30 flex-wrap transition duration-200 starting:translate-y-2 starting:opacity-0"
    >
      <Icon />
      <div role="status">
        <b>{t(`update.${status}_title`)}</b>
        <small>{t(`update.${status}_body`, { version, percent })}</small>
      </div>
      <IconButton size="sm" icon={X} label="Dismiss" onClick={() => setDismissed(true)} />
      {status === 'downloading' && <ProgressBar percent={percent} />}
      {status === 'downloaded' && (
        <Button variant="primary" className="w-full" onClick={install}>
          {t('update.restart_btn')}
        </Button>
      )}
    </aside>
  );
}

/** The installed version, and the search for a newer one by hand. */
export function UpdatesCard() {
  const t = useVerticalT();
  const state = useUpdateState();
  const check = useAction(() => api.updates.check({ download: false }), QUIETLY);
  const download = useAction(() => api.updates.download(), QUIETLY);
  const install = useInstall();

  const checkedAt = state?.checkedAt && formatSystemDateTime(state.checkedAt);
  return (
    <Card icon={CircleArrowUp} title={t('update.about_title')} description={t('update.about_description')}>
      <div className="grid gap-4">
        <div className="rounded-lg bg-surface-2 p-3">
          <Details
            facts={[
              [t('update.installed_version'), <Ltr key="version">{state?.current ?? '—'}</Ltr>],
              [t('update.last_checked'), checkedAt || t('update.never_checked')],
            ]}
          />
        </div>
        <UpdateStatusLine state={state} t={t} />
        <div className="flex gap-2">
          <Button icon={RefreshCw} busy={check.busy || state?.status === 'checking'} onClick={check}>
            {t('update.check_btn')}
          </Button>
          {state?.status === 'available' && (
            <Button variant="primary" icon={ArrowDownToLine} busy={download.busy} onClick={download}>
              {t('update.download_btn')}
            </Button>
          )}
          {state?.status === 'downloaded' && (
            <Button variant="primary" icon={RotateCw} onClick={install}>
              {t('update.restart_btn')}
            </Button>
          )}
        </div>
      </div>
    </Card>
  );
}

/** Codes of updates that were found, but not installed. */
const AFTER_CHECK: unknown[] = [
  'UPDATE_TABLES_BEHIND',
  'UPDATE_DOWNLOAD_FAILED',
  'UPDATE_DAMAGED',
  'UPDATE_NOT_SAVED',
  'UPDATE_UNFIT',
];

interface StatusLineProps {
  state?: UpdateState;
  t: VerticalT;
}

export function UpdateStatusLine({ state, t }: StatusLineProps) {
  const version = state?.available?.version ?? '';
  const percent = state?.progress?.percent ?? 0;
  switch (state?.status) {
    case 'idle':
      return <p>{t('update.idle')}</p>;
    case 'not-available':
      return <p>{t('update.up_to_date')}</p>;
    case 'available':
      return <p>{t('update.available_inline', { version })}</p>;
    case 'downloading':
      return (
        <div className="grid gap-2">
          <p>{t('update.downloading_inline', { percent })}</p>
          <ProgressBar percent={percent} />
        </div>
      );
    case 'downloaded':
      return <p>{t('update.downloaded_inline', { version })}</p>;
    case 'error': {
      const { error, errorCode: code } = state;
      const text = errToMessage({ code, message: error || 'Unknown error.' }, t);
      if (AFTER_CHECK.includes(code)) return <p>{text}</p>;
      return (
        <p>
          {t('update.error_prefix')} <bdi>{text}</bdi>
        </p>
      );
    }
  }
}

function ProgressBar({ percent }: { percent: number }) {
  const { t } = useLanguage();
  return (
    <FillBar value={percent} label={t('update.downloading_title')} tone="info" className="w-full flex-none" />
  );
}

/** Restarts the application, and with it the window. */
function useInstall() {
  const mayEnd = useMayEnd();
  return useAction(async () => (await mayEnd()) && api.updates.install(), QUIETLY);
}

function useUpdateState() {
  const [state, setState] = useState<UpdateState>();
  useEffect(() => {
    // If an event came before the answer, it is newer.
    api.updates.getStatus().then(
      answer => setState(current => current ?? answer),
      () => {},
    );
    return subscribe('updates.onStatus', setState);
  }, []);
  return state;
}
