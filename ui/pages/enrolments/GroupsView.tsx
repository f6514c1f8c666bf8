import { Archive } from 'lucide-react';
import { useEffect, useEffectEvent, useMemo, useState } from 'react';
import { useNavigate } from 'react-router-dom';
import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useAction } from '../../shell/data/operations.ts';
import {
  Button,
  Card,
  CardGrid,
  Filters,
  LoadingState,
  MenuItem,
  Pagination,
  SearchField,
  useStoredView,
  ViewSwitch,
} from '../../shell/kit/index.ts';
import { EmptyList } from '../../shell/layout/EmptyList.tsx';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { GroupFilters, useGroupFilters, useTellArchived } from '../groups/index.ts';
import { BookedGroupCard, GroupMenu } from './BookedGroupCard.tsx';
import { BookedGroupsTable } from './BookedGroupsTable.tsx';
import { Roster, RosterDialog } from './Roster.tsx';
import { searchTextOf, useRosters } from './useRosters.ts';

interface GroupsViewProps {
  groups: (GroupWithRelations & { ownName: string })[];
  /** True while one group's enrolments are shown. The filters and the page number stay. */
  hidden: boolean;
  onOpen: (group: GroupWithRelations) => void;
  onArchived: () => unknown;
}

export function GroupsView({ groups, hidden, onOpen, onArchived }: GroupsViewProps) {
  const t = useVerticalT();
  const navigate = useNavigate();
  const [viewed, setViewed] = useState<GroupWithRelations>();
  const layout = useStoredView('morvelo_bookings_groups_layout');
  const filters = useGroupFilters(groups);

  // The students of all groups, who can be thousands, are loaded only for a search.
  const [hasSearched, setHasSearched] = useState(false);
  const all = useRosters(groups, hasSearched ? groups : []);
  const ofAll = hasSearched ? all.data : undefined;
  const rosterTexts = useMemo(
    () => new Map(ofAll?.entries().map(([id, students]) => [id, students.map(searchTextOf)])),
    [ofAll],
  );
  const list = useList(groups, {
    filter: filters.passes,
    searchIn: ({ id, ownName, subject, teacher }) => [
      ownName,
      subject?.name,
      teacher?.name,
      ...(rosterTexts.get(id) ?? []),
    ],
    pageSize: layout.value === 'grid' ? 9 : 15,
  });
  const inView = useRosters(groups, hidden || ofAll || layout.value === 'list' ? [] : list.paged);
  const rosterOf = (id: string) => (ofAll ?? inView.data)?.get(id);
  const mayFindMore = hasSearched && groups.length > 0 && !ofAll && list.found.length === 0;

  const tellArchived = useTellArchived();
  const archive = useAction(({ id }: GroupWithRelations) => api.groups.archive(id), {
    done: (_, group) => tellArchived(group) ?? 'bookings.toast.group_archived',
    failed: 'bookings.toast.archive_failed',
    after: onArchived,
  });

  function search(text: string) {
    setHasSearched(true);
    list.search.onChange(text);
  }

  const forgetSearch = useEffectEvent(() => {
    setHasSearched(false);
    list.search.onChange('');
  });
  // Only once the list is hidden: before, it would change under a double click, which would open another group.
  useEffect(() => {
    if (hidden) forgetSearch();
  }, [hidden]);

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
        <SearchField
          value={list.search.value}
          onChange={search}
          placeholder={t('bookings.search_groups_placeholder')}
        />
        <GroupFilters filters={filters} />
        <span className="push" />
        <ViewSwitch {...layout} />
      </Filters>
      <Pending operation={hasSearched ? all : inView} placeholder={mayFindMore ? <LoadingState /> : null} />
      {list.found.length === 0 ? (
        !mayFindMore && (
          <Card>
            <EmptyList
              list={list}
              icon={PAGES.groups.icon}
              title={t('bookings.no_groups_title')}
              description={t('bookings.no_groups_subtitle')}
              action={
                <Button variant="primary" onClick={() => navigate('/groups')}>
                  {t('nav.groups')}
                </Button>
              }
            />
          </Card>
        )
      ) : layout.value === 'list' ? (
        <BookedGroupsTable groups={list.paged} menuOf={menuOf} onOpen={onOpen} />
      ) : (
        <CardGrid>
          {list.paged.map(group => (
            <BookedGroupCard
              key={group.id}
              group={group}
              menu={menuOf(group)}
              onOpen={() => onOpen(group)}
              roster={
                <Roster group={group} students={rosterOf(group.id)} onViewAll={() => setViewed(group)} />
              }
            />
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
