import { Lock, LockOpen, MonitorSmartphone } from 'lucide-react';
import { isRecent } from '../../../common/attendance.ts';
import { startOfToday } from '../../../common/day.ts';
import type { SessionWithGroup } from '../../../host/handlers/attendance.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { openInBrowser } from '../../shell/data/browser.ts';
import { useAction } from '../../shell/data/operations.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import { doorDisplayUrl } from '../../shell/display/links.ts';
import { Banner, Button, Card, Ltr } from '../../shell/kit/index.ts';
import { closeSession } from './useMarks.ts';

interface SelectedSessionProps {
  session: SessionWithGroup;
  hint: string;
  slug?: string | null;
  /** Just started, not picked from the list, whose rows would move under the mouse. */
  isNew: boolean;
  onChanged: () => void;
}

export function SelectedSession({ session, hint, slug, isNew, onChanged }: SelectedSessionProps) {
  const t = useVerticalT();
  const { id, group, method, rotationSeconds, startedAt } = session;
  const isOpen = session.status === 'open';

  const openDoor = useAction(openDoorScreen);
  const toggle = useAction(() => (isOpen ? closeSession(id) : api.attendance.reopenSession(id)), {
    done: isOpen ? 'attendance.toast.session_closed' : 'attendance.toast.session_reopened',
    failed: isOpen ? 'attendance.toast.close_failed' : 'attendance.toast.reopen_failed',
    after: onChanged,
  });

  return (
    <Card>
      <div ref={isNew ? bringToTop : bringIntoView} className="flex scroll-mt-8 flex-wrap items-center gap-2">
        <div className="min-w-0 flex-1 basis-80">
          <p className="text-ink-3 text-xs">{t('attendance.selected.label')}</p>
          <h2 className="wrap-anywhere font-semibold text-lg">{group?.name ?? '—'}</h2>
          <p className="flex flex-wrap gap-x-4 text-ink-2 text-sm">
            {hint && <span>{hint}</span>}
            <Ltr>{formatInstant(startedAt, 'MMM dd, yyyy • HH:mm')}</Ltr>
            <span>{t('attendance.selected.rotation', { seconds: rotationSeconds })}</span>
            <span>{t('attendance.selected.method', { method: method.toUpperCase() })}</span>
          </p>
        </div>
        <div className="ms-auto flex flex-wrap justify-end gap-2">
          {method !== 'manual' && slug && (
            <Button
              icon={MonitorSmartphone}
              title={t('attendance.door_screen_title')}
              className={isOpen ? undefined : 'invisible'} // without its place, the other buttons could move
              busy={openDoor.busy}
              onClick={() => openDoor(slug, id)}
            >
              {t('attendance.door_screen_btn')}
            </Button>
          )}
          <Button icon={LockOpen} disabled={isOpen} busy={!isOpen && toggle.busy} onClick={() => toggle()}>
            {t('attendance.selected.reopen_btn')}
          </Button>
          <Button icon={Lock} disabled={!isOpen} busy={isOpen && toggle.busy} onClick={() => toggle()}>
            {t('attendance.selected.close_btn')}
          </Button>
        </div>
        {isOpen && startedAt < startOfToday() && !isRecent(session) && (
          <div className="basis-full">
            <Banner tone="warning">{t('attendance.selected.earlier_day')}</Banner>
          </div>
        )}
      </div>
    </Card>
  );
}

/** In a narrow window, the chosen session is below the list, and may be out of view. */
function bringIntoView(head: HTMLElement | null) {
  if (head && head.getBoundingClientRect().bottom > window.innerHeight) head.scrollIntoView();
}

/** In a low window, only the roll's first children would be in view. */
function bringToTop(head: HTMLElement | null) {
  if (head && head.getBoundingClientRect().top > window.innerHeight / 3) head.scrollIntoView();
}

/** Opens the page even without a token: it shows an error if it needs one. */
async function openDoorScreen(slug: string, sessionId: string) {
  const door = await api.attendance.getDoorToken(sessionId).catch(() => undefined);
  await openInBrowser(doorDisplayUrl(slug, sessionId, door?.token));
}
