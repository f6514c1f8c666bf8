import { Archive, Plus } from 'lucide-react';
import { useMemo, useReducer, useState } from 'react';
import { useNavigate, useSearchParams } from 'react-router-dom';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { namesApart, withBranch } from '../../shell/display/tell-apart.ts';
import { Button, PageHeader } from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { AddBookingDialog } from './AddBookingDialog.tsx';
import { BookingLinkCard, loadBookingLink } from './BookingLinkCard.tsx';
import { EnrolmentList } from './EnrolmentList.tsx';
import { GroupsView } from './GroupsView.tsx';
import { LOADING } from './useRosters.ts';

export default function BookingsPage() {
  const t = useVerticalT();
  const navigate = useNavigate();
  const [query, setQuery] = useSearchParams();
  const groupId = query.get('group');
  const [adding, setAdding] = useState(false);
  const [timesAdded, showAdded] = useReducer((times: number) => times + 1, 0);

  const loaded = useOperation(() => api.groups.list({ asShown: true }), [], LOADING);
  const link = useOperation(loadBookingLink, [], { silent: true });
  // The list waits for the link above it: otherwise it would move down under a click.
  const listed = link.data || link.error ? loaded.data : undefined;
  const groups = useMemo(() => listed && namesApart(listed.map(withBranch), t), [listed, t]);
  const enrolments = useOperation(
    () => (groupId ? api.subscriptions.listByGroup(groupId) : undefined),
    [groupId],
    LOADING,
  );
  const reload = () => Promise.all([loaded.reload(), enrolments.reload()]);
  const anyStudent = useOperation(() => api.students.listRecent({ limit: 1, asShown: true }), [], {
    silent: true,
  });

  return (
    <>
      <PageHeader
        icon={PAGES.bookings.icon}
        tone={PAGES.bookings.accent}
        title={t('bookings.page_title')}
        subtitle={t('bookings.page_subtitle')}
        actions={
          <>
            <Button icon={Archive} onClick={() => navigate('/bookings/archive')}>
              {t('bookings.archived_btn')}
            </Button>
            <Button
              variant="primary"
              icon={Plus}
              disabled={!groups?.length || anyStudent.data?.length === 0}
              onClick={() => setAdding(true)}
            >
              {t('bookings.add_btn')}
            </Button>
          </>
        }
      />
      {link.data && <BookingLinkCard {...link.data} />}
      <Pending operation={{ ...loaded, data: groups, reload }} />
      {groups && (
        <GroupsView
          groups={groups}
          onArchived={loaded.reload}
          hidden={Boolean(groupId)}
          onOpen={({ id }) => setQuery({ group: id })}
        />
      )}
      {groups && groupId && (
        <EnrolmentList
          key={groupId}
          enrolments={enrolments}
          name={groups.find(({ id }) => id === groupId)?.name ?? enrolments.data?.[0]?.group?.name}
          inPlace={timesAdded}
          onChanged={reload}
          onBack={() => setQuery({})}
        />
      )}

      {adding && (
        <AddBookingDialog
          onAdded={() => Promise.all([loaded.reload(), enrolments.reload().then(showAdded)])}
          onClose={() => setAdding(false)}
        />
      )}
    </>
  );
}
