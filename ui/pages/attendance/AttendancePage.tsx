import { Archive, ClipboardCheck, Play, RotateCw } from 'lucide-react';
import { useMemo, useReducer, useRef, useState } from 'react';
import { useNavigate } from 'react-router-dom';
import type { SessionWithGroup } from '../../../host/handlers/attendance.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { listTraits } from '../../shell/display/format.ts';
import { attendPageUrl } from '../../shell/display/links.ts';
import { Button, Card, CopyButton, EmptyState, Ltr, PageHeader } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { AttendanceFigures } from './AttendanceFigures.tsx';
import { LiveCard } from './LiveCard.tsx';
import { RosterCard } from './RosterCard.tsx';
import { SelectedSession } from './SelectedSession.tsx';
import { type SessionFilter, SessionsCard } from './SessionsCard.tsx';
import { StartSessionForm } from './StartSessionForm.tsx';
import { OTHERS_POLL_MS, useRollCall } from './useRollCall.ts';

export default function AttendancePage() {
  const t = useVerticalT();
  const navigate = useNavigate();
  const [chosen, setChosen] = useState<SessionWithGroup>();
  const [startedId, setStartedId] = useState<string>();
  const chosenId = chosen?.id;
  const [filter, setFilter] = useState<SessionFilter>('open');
  const [starting, setStarting] = useState(false);
  const [timesOpened, openAnew] = useReducer((times: number) => times + 1, 0);
  const rollSearch = useRef<HTMLInputElement>(null);

  const slug = useOperation(api.tenants.getCurrent, [], { silent: true }).data?.slug;
  /** Only the open sessions are loaded at first, since there can be thousands of others. */
  const isOpenOnly = filter === 'open';
  const failed = 'attendance.toast.load_sessions_failed';
  const open = useOperation(() => api.attendance.listSessions({ open: true }), [], {
    failed,
    silent: !isOpenOnly,
  });
  const all = useOperation(() => (isOpenOnly ? undefined : api.attendance.listSessions()), [isOpenOnly], {
    failed,
  });
  // A colleague may close, archive or delete the chosen session.
  const latest = useOperation(
    () => (chosenId ? api.attendance.getSession(chosenId) : undefined),
    [chosenId],
    {
      silent: true,
      pollMs: OTHERS_POLL_MS,
      pollInFocus: true,
    },
  );
  const known = latest.data === undefined ? chosen : latest.data;
  const selected = known && !known.archivedAt ? known : undefined;
  const reload = () => Promise.all([open, all, latest].map(load => load.reload()));
  const refresh = () => reload().then(openAnew);
  const sessions = { ...(isOpenOnly ? open : all), reload };
  const groups = useOperation(
    () => (isOpenOnly ? api.groups.list({ asShown: true }) : api.groups.listAll()),
    [isOpenOnly],
    { failed: 'attendance.toast.load_groups_failed', keepPrevious: true },
  );
  /** Groups of different teachers or branches can have the same name. */
  const hints = useMemo(
    () =>
      new Map(groups.data?.map(({ id, teacher, branch }) => [id, listTraits(teacher?.name, branch?.name)])),
    [groups.data],
  );
  const hintOf = ({ groupId }: SessionWithGroup) => hints.get(groupId) ?? '';
  const openCount = open.data?.filter(({ status }) => status === 'open').length;
  const rollCall = useRollCall(selected);

  return (
    <>
      <PageHeader
        icon={PAGES.attendance.icon}
        tone={PAGES.attendance.accent}
        title={t('attendance.page_title')}
        subtitle={t('attendance.page_subtitle')}
        actions={
          <>
            <Button
              icon={RotateCw}
              title={t('attendance.refresh_title')}
              busy={sessions.busy}
              onClick={refresh}
            >
              {t('attendance.refresh_btn')}
            </Button>
            <Button icon={Archive} onClick={() => navigate('/attendance/archive')}>
              {t('attendance.archive_btn')}
            </Button>
            <Button variant="primary" icon={Play} onClick={() => setStarting(true)}>
              {t('attendance.start_session_btn')}
            </Button>
          </>
        }
      />
      {slug && <SelfCheckinLink url={attendPageUrl(slug)} />}
      <AttendanceFigures
        hasSession={Boolean(selected)}
        enrolled={rollCall.roster.filter(({ standing }) => standing !== 'joined_later').length}
        present={rollCall.checkins.length}
        openCount={openCount}
      />

      <div className="grid grid-cols-1 items-start gap-4 lg:grid-cols-[20rem_minmax(0,1fr)]">
        <SessionsCard
          sessions={sessions}
          hintOf={hintOf}
          openCount={openCount}
          filter={filter}
          onFilter={setFilter}
          // A search finds more once the groups' teachers are known.
          inPlace={`${filter} ${timesOpened} ${groups.loading}`}
          selected={selected}
          selectedHasCheckins={rollCall.checkins.length > 0}
          onSelect={session => {
            setStartedId(undefined);
            setChosen(session);
          }}
        />
        {selected ? (
          <div key={selected.id} className="@container grid grid-cols-1 gap-4">
            <SelectedSession
              session={selected}
              hint={hintOf(selected)}
              slug={slug}
              isNew={selected.id === startedId}
              onChanged={reload}
            />
            <div className="grid grid-cols-1 items-start gap-4 @2xl:grid-cols-[minmax(0,6fr)_minmax(0,5fr)]">
              <RosterCard rollCall={rollCall} session={selected} searchField={rollSearch} />
              <LiveCard rollCall={rollCall} session={selected} />
            </div>
          </div>
        ) : (
          <Card>
            <EmptyState icon={ClipboardCheck} title={t('attendance.empty_state')} />
          </Card>
        )}
      </div>

      <StartSessionForm
        open={starting}
        groups={groups}
        rollSearch={rollSearch}
        onClose={() => setStarting(false)}
        onStarted={session => {
          setStartedId(session.id);
          setChosen(session);
          refresh();
        }}
      />
    </>
  );
}

function SelfCheckinLink({ url }: { url: string }) {
  const { t } = useLanguage();
  return (
    <Card>
      <div className="flex items-center gap-4">
        <div className="min-w-0 flex-1">
          <p className="flex flex-wrap gap-x-3">
            <span className="font-medium">{t('attendance.public_url_label')}</span>
            <span className="wrap-anywhere text-primary-ink" title={url}>
              <Ltr>{url}</Ltr>
            </span>
          </p>
          <p className="hint">{t('attendance.public_url_help')}</p>
        </div>
        <CopyButton value={url} silent />
      </div>
    </Card>
  );
}
