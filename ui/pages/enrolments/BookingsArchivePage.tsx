import { ArchiveRestore } from 'lucide-react';
import { useNavigate } from 'react-router-dom';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { namesApart, withBranch } from '../../shell/display/tell-apart.ts';
import { CardGrid, MenuItem } from '../../shell/kit/index.ts';
import { ArchivePage } from '../../shell/layout/ArchivePage.tsx';
import { Pending } from '../../shell/layout/Pending.tsx';
import { useRestoreGroup } from '../groups/index.ts';
import { BookedGroupCard, GroupMenu } from './BookedGroupCard.tsx';

const TEXTS = {
  page_title: 'bookings.archived_page_title',
  back_btn: 'bookings.back_to_bookings',
  empty: 'bookings.no_archived_groups',
  item_label: 'nav.groups',
} as const;

const loadArchive = async () => namesApart((await api.groups.listArchived()).map(withBranch));

export default function BookingsArchivePage() {
  const t = useVerticalT();
  const navigate = useNavigate();
  const groups = useOperation(loadArchive, [], { failed: 'bookings.toast.load_archive_failed' });
  const list = useList(groups.data, {
    searchIn: ({ ownName, subject, teacher }) =>
      [ownName, subject?.name, teacher?.name].filter(Boolean).join('\n'),
    pageSize: 9,
  });

  const restore = useRestoreGroup({
    done: 'bookings.toast.group_restored',
    failed: 'bookings.toast.restore_failed',
    after: groups.reload,
  });

  if (!groups.data) return <Pending operation={groups} />;
  return (
    <ArchivePage
      texts={TEXTS}
      backTo="/bookings"
      list={list}
      searchPlaceholder="bookings.search_archive_placeholder"
    >
      <CardGrid>
        {list.paged.map(group => (
          <BookedGroupCard
            key={group.id}
            group={group}
            onOpen={() => navigate(`/bookings?group=${group.id}`)}
            menu={
              <GroupMenu group={group}>
                <MenuItem icon={ArchiveRestore} onSelect={() => restore(group)}>
                  {t('common.restore')}
                </MenuItem>
              </GroupMenu>
            }
          />
        ))}
      </CardGrid>
    </ArchivePage>
  );
}
