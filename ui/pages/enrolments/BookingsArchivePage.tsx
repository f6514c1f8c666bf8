import { Archive, ArchiveRestore, ArrowLeft } from 'lucide-react';
import { useNavigate } from 'react-router-dom';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import {
  Button,
  Card,
  CardGrid,
  EmptyState,
  Filters,
  MenuItem,
  PageHeader,
  Pagination,
  SearchField,
} from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { BookedGroupCard, GroupMenu } from './BookedGroupCard.tsx';

export default function BookingsArchivePage() {
  const t = useVerticalT();
  const navigate = useNavigate();
  const groups = useOperation(api.groups.listArchived, [], { failed: 'bookings.toast.load_archive_failed' });
  const list = useList(groups.data, {
    searchIn: ({ name, subject, teacher }) => [name, subject?.name, teacher?.name].filter(Boolean).join(' '),
    pageSize: 9,
  });

  const restore = useAction(({ id }: GroupWithRelations) => api.groups.restore(id), {
    done: 'bookings.toast.group_restored',
    failed: 'bookings.toast.restore_failed',
    after: groups.reload,
  });

  if (!groups.data) return <Pending operation={groups} />;
  return (
    <>
      <PageHeader
        icon={Archive}
        title={t('bookings.archived_page_title')}
        actions={
          <Button icon={ArrowLeft} onClick={() => navigate('/bookings')}>
            {t('bookings.back_to_bookings')}
          </Button>
        }
      />
      <Filters>
        <SearchField {...list.search} placeholder={t('bookings.search_archive_placeholder')} />
      </Filters>
      {list.found.length === 0 && (
        <Card>
          <EmptyState icon={Archive} title={t('bookings.no_archived_groups')} />
        </Card>
      )}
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
      <Pagination {...list.pager} itemLabel={t('nav.groups')} />
    </>
  );
}
