import { Archive } from 'lucide-react';
import { useState } from 'react';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useAction } from '../../shell/data/operations.ts';
import {
  Card,
  CardGrid,
  EmptyState,
  Filters,
  MenuItem,
  Pagination,
  SearchField,
  useStoredView,
  ViewSwitch,
} from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { GroupFilters, useGroupFilters } from '../groups/index.ts';
import { BookedGroupCard, GroupMenu } from './BookedGroupCard.tsx';
import { BookedGroupsTable } from './BookedGroupsTable.tsx';
import { Roster, RosterDialog } from './Roster.tsx';
import { type Bookings, searchTextOf } from './useBookings.ts';

interface GroupsViewProps {
  bookings: Bookings;
  /** While one group's enrolments are shown: the filters and the page are as they were on the way back. */
  hidden: boolean;
  onOpen: (group: GroupWithRelations) => void;
}

export function GroupsView({ bookings: { groups, rosterOf }, hidden, onOpen }: GroupsViewProps) {
  const t = useVerticalT();
  const [viewed, setViewed] = useState<GroupWithRelations>();
  const layout = useStoredView('morvelo_bookings_groups_layout');
  const filters = useGroupFilters(groups.data);
  const list = useList(groups.data, {
    filter: filters.passes,
    searchIn: ({ id, name, subject, teacher }) => [
      name,
      subject?.name,
      teacher?.name,
      rosterOf(id)?.map(searchTextOf).join(' '),
    ],
    pageSize: layout.value === 'grid' ? 9 : 15,
  });

  const archive = useAction(({ id }: GroupWithRelations) => api.groups.archive(id), {
    done: 'bookings.toast.group_archived',
    failed: 'bookings.toast.archive_failed',
    after: groups.reload,
  });

  function open(group: GroupWithRelations) {
    list.search.onChange('');
    onOpen(group);
  }

  const menuOf = (group: GroupWithRelations) => (
    <GroupMenu group={group}>
      <MenuItem icon={Archive} onSelect={() => archive(group)}>
        {t('common.archive')}
      </MenuItem>
    </GroupMenu>
  );

  if (hidden) return null;
  return (
    <>
      <Filters>
        <SearchField {...list.search} placeholder={t('bookings.search_groups_placeholder')} />
        <GroupFilters filters={filters} />
        <span className="push" />
        <ViewSwitch {...layout} />
      </Filters>
      {list.found.length === 0 ? (
        <Card>
          <EmptyState
            icon={PAGES.groups.icon}
            title={t('bookings.no_groups_title')}
            description={t('bookings.no_groups_subtitle')}
          />
        </Card>
      ) : layout.value === 'list' ? (
        <BookedGroupsTable groups={list.paged} menuOf={menuOf} onOpen={open} />
      ) : (
        <CardGrid>
          {list.paged.map(group => (
            <BookedGroupCard key={group.id} group={group} menu={menuOf(group)} onOpen={() => open(group)}>
              <Roster group={group} students={rosterOf(group.id)} onViewAll={() => setViewed(group)} />
            </BookedGroupCard>
          ))}
        </CardGrid>
      )}
      <Pagination {...list.pager} itemLabel={t('nav.groups')} />

      {viewed && (
        <RosterDialog
          name={viewed.name}
          students={rosterOf(viewed.id)}
          onClose={() => setViewed(undefined)}
        />
      )}
    </>
  );
}
