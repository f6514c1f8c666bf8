import { Archive, ArchiveRestore, Eye, ScanLine, Trash2 } from 'lucide-react';
import { useNavigate } from 'react-router-dom';
import type { SessionWithGroup } from '../../../host/handlers/attendance.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { formatSystemDateTime } from '../../shell/display/instants.ts';
import { CardGrid, Fact, Menu, MenuItem, RecordCard } from '../../shell/kit/index.ts';
import { ArchivePage } from '../../shell/layout/ArchivePage.tsx';
import { Pending } from '../../shell/layout/Pending.tsx';
import { searchedText } from './sessions.ts';
import { useDeleteSession } from './useDeleteSession.tsx';

const TEXTS = {
  page_title: 'attendance.archive_page_title',
  page_subtitle: 'attendance.archive_page_subtitle',
  back_btn: 'attendance.back_to_attendance',
  empty: 'attendance.archive_empty',
  item_label: 'nav.attendance',
} as const;

export default function AttendanceArchivePage() {
  const t = useVerticalT();
  const sessions = useOperation(api.attendance.listArchivedSessions, [], {
    failed: 'attendance.toast.load_archive_failed',
  });
  const list = useList(sessions.data, { searchIn: searchedText, pageSize: 10 });

  if (!sessions.data) return <Pending operation={sessions} />;
  return (
    <>
      <ArchivePage
        texts={TEXTS}
        backTo="/attendance"
        list={list}
        searchPlaceholder="attendance.search_archive_placeholder"
      >
        <CardGrid>
          {list.paged.map(session => (
            <ArchivedSessionCard key={session.id} session={session} onChanged={sessions.reload} />
          ))}
        </CardGrid>
      </ArchivePage>
      <p className="hint">{t('attendance.archive_tip')}</p>
    </>
  );
}

function ArchivedSessionCard({ session, onChanged }: { session: SessionWithGroup; onChanged: () => void }) {
  const t = useVerticalT();
  const navigate = useNavigate();
  const remove = useDeleteSession(onChanged);
  const restore = useAction(() => api.attendance.restoreSession(session.id), {
    done: 'attendance.toast.restored',
    failed: 'attendance.toast.restore_failed',
    after: onChanged,
  });

  const menu = (
    <Menu>
      <MenuItem icon={Eye} onSelect={() => navigate('/attendance')}>
        {t('common.view')}
      </MenuItem>
      <MenuItem icon={ArchiveRestore} onSelect={() => restore()}>
        {t('common.restore')}
      </MenuItem>
      <MenuItem icon={Trash2} danger onSelect={() => remove(session)}>
        {t('common.delete')}
      </MenuItem>
    </Menu>
  );
  const method = session.method || '—';
  const date = isolated(formatSystemDateTime(session.archivedAt));
  return (
    <RecordCard title={session.group?.name ?? '—'} menu={menu}>
      <Fact icon={ScanLine}>{t('attendance.archive_method_label', { method })}</Fact>
      <Fact icon={Archive}>{t('attendance.archive_archived_label', { date })}</Fact>
    </RecordCard>
  );
}
