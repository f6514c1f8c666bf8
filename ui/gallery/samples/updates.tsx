import type { UpdateState } from '../../../host/lib/installation/updater.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { Card } from '../../shell/kit/index.ts';
import { UpdateStatusLine, UpdatesCard } from '../../shell/layout/updates.tsx';

const STATE: UpdateState = {
  status: 'idle',
  current: '1.0.0',
  available: { version: '1.1.0', releaseDate: '2026-10-12T09:00:00Z' },
  progress: { percent: 42, bytesPerSecond: 1_500_000, transferred: 20_000_000, total: 47_600_000 },
  error: 'The download broke off',
  errorCode: 'UPDATE_DOWNLOAD_FAILED',
  checkedAt: null,
};
const STATUSES = ['idle', 'not-available', 'available', 'downloading', 'downloaded', 'error'] as const;

/** The card as it is without a host, and its status line in every state. */
export function Updates() {
  const t = useVerticalT();
  return (
    <>
      <UpdatesCard />
      <Card>
        <div className="grid gap-4">
          {STATUSES.map(status => (
            <UpdateStatusLine key={status} state={{ ...STATE, status }} t={t} />
          ))}
        </div>
      </Card>
    </>
  );
}
