/*
 * Runs the page of active groups: it loads the groups with their terms and subjects, narrows them
 * by branch, then by filters and search, and shows one page of them as a table or as cards. Menus
 * and buttons either start an operation or put a dialog into the single `dialog` state. Changes
 * that affect the list end in `lists.reload`, so what is shown comes from the server again and is
 * not patched here. Links with `edit` or `enrol` in the query open a dialog through
 * `useLinkedGroup`.
 */
import { Archive, Copy, Pencil, Plus, Send, Trash2, Upload, UserPlus } from 'lucide-react';
import { useEffect, useEffectEvent, useMemo, useState } from 'react';
import { useNavigate, useSearchParams } from 'react-router-dom';
import { searcher } from '../../../common/search.ts';
import type { GroupWithRelations as Group } from '../../../host/handlers/groups.ts';
import { useBranch } from '../../shell/contexts/branch.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useList, useSought } from '../../shell/data/list.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import {
  Button,
  Card,
  Filters,
  Menu,
  MenuItem,
  MenuLine,
  PageHeader,
  Pagination,
  SearchField,
  useStoredView,
  ViewSwitch,
} from '../../shell/kit/index.ts';
import { EmptyList } from '../../shell/layout/EmptyList.tsx';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { InOtherBranch } from '../branches/index.ts';
import { BulkImportDialog, groupsImportConfig } from '../bulk-import/index.ts';
import { GroupExamsDialog } from '../exams/index.ts';
import { BulkAssignTierDialog } from '../memberships/index.ts';
import { AddStudentToGroupDialog } from './add-student/AddStudentToGroupDialog.tsx';
import { useGradeLevels } from './add-student/grade-levels.ts';
import { useTellArchived } from './archived.ts';
import { GroupFormDialog } from './form/GroupFormDialog.tsx';
import { GroupFilters, useGroupFilters } from './GroupFilters.tsx';
import { GroupGrid } from './GroupGrid.tsx';
import { GroupTable } from './GroupTable.tsx';
import { namesOf } from './searchable.ts';
import { hasLink, useSendLink } from './send-link.tsx';
import { subjectsApart } from './subjects-apart.ts';
import { useGroupDeletion } from './useGroupDeletion.tsx';

/**
 * One value for all dialogs, so two can never be open at once. Each kind carries the data that its
 * dialog needs; a form without a `source` is for a new group.
 */
type OpenDialog =
  | { kind: 'form'; source?: Group; asCopy?: boolean }
  | { kind: 'student' | 'exams'; group: Group }
  | { kind: 'tier'; students: { id: string; name: string }[] }
  | { kind: 'import' };

export default function GroupsPage() {
  const t = useVerticalT();
  const navigate = useNavigate();
  const { role, permissions } = useAuthz();
  // Controls which entries this page offers; it is passed on to neither the archive nor the delete
  // action.
  const isAdmin = role === 'admin' || permissions.includes('*');
  const { branchFilter } = useBranch();
  const view = useStoredView('morvelo_groups_view');
  const [dialog, setDialog] = useState<OpenDialog>();
  const close = () => setDialog(undefined);

  const lists = useOperation(loadLists, [], { failed: 'groups.toast.load_failed' });
  // Memoized so that the array stays the same between renders: the filter options are rebuilt
  // whenever it changes. Without a chosen branch, all groups pass.
  const groups = useMemo(
    // Groups without a branch are shown in every branch.
    () =>
      lists.data?.groups.filter(
        ({ branchId }) => !branchFilter || (branchId ?? branchFilter) === branchFilter,
      ),
    [lists.data, branchFilter],
  );
  // The flag is true only while the dialog for adding a student is open.
  const grades = useGradeLevels(dialog?.kind === 'student');
  const filters = useGroupFilters(groups);
  // The order matters: `groups` is already cut down to the branch, so the counts and pages of the
  // list never include another branch. The status is part of the searched text, after the names.
  const list = useList(groups, {
    searchIn: group => `${namesOf(group)}\n${group.status}`,
    filter: filters.passes,
    pageSize: view.value === 'list' ? 15 : 9,
    sought: useSought(),
  });
  const addStudent = (group: Group) => setDialog({ kind: 'student', group });
  // Withheld while a load is running, so that a link to a group that was just created waits for
  // the fresh list instead of missing it in the old one.
  useLinkedGroup(lists.busy ? undefined : groups, {
    edit: source => setDialog({ kind: 'form', source }),
    // A toast's button leads here too, and must not replace a dialog that was opened meanwhile.
    enrol: group => isAdmin && !dialog && addStudent(group),
  });
  const sendLink = useSendLink();
  // Loads the members first and opens the dialog only if there are some. With an empty result,
  // `done` gives a notice and `after` does nothing, so the two conditions must stay opposite.
  const assignTier = useAction(({ id }: Group) => loadMembers(id), {
    done: students =>
      students.length > 0 ? undefined : { key: 'groups.card.assign_tier_empty', tone: 'info' },
    failed: 'groups.card.assign_tier_failed',
    after: students => students.length > 0 && setDialog({ kind: 'tier', students }),
  });
  const tellArchived = useTellArchived();
  const archive = useAction(({ id }: Group) => api.groups.archive(id), {
    // `tellArchived` may supply its own message for the group; the plain text is the fallback.
    done: (_, group) => tellArchived(group) ?? 'groups.toast.archived',
    failed: 'groups.toast.archive_failed',
    after: lists.reload,
  });
  const remove = useGroupDeletion({
    question: 'groups.delete_confirm',
    refusal: 'groups.toast.has_active_students',
    done: 'groups.toast.deleted',
    failed: 'groups.toast.delete_failed',
    after: lists.reload,
  });

  // Covers only the time before the first data. Later the lists stay on screen, and the second
  // `Pending` below shows the state of a reload.
  if (!lists.data) return <Pending operation={lists} />;

  // Shared by table and cards. Assigning a tier is offered in the table view alone, and adding a
  // student or assigning a tier only to admins.
  const menuOf = (group: Group) => (
    <Menu>
      <MenuItem icon={Pencil} onSelect={() => setDialog({ kind: 'form', source: group })}>
        {t('common.edit')}
      </MenuItem>
      {hasLink(group) && (
        <MenuItem icon={Send} disabled={sendLink.busyWith(group)} onSelect={() => sendLink(group)}>
          {t('groups.card.send_link_now')}
        </MenuItem>
      )}
      <MenuItem icon={PAGES.exams.icon} onSelect={() => setDialog({ kind: 'exams', group })}>
        {t('groups.card.exams_menu')}
      </MenuItem>
      <MenuItem icon={Copy} onSelect={() => setDialog({ kind: 'form', source: group, asCopy: true })}>
        {t('groups.card.duplicate_menu')}
      </MenuItem>
      {isAdmin && (
        <MenuItem icon={UserPlus} onSelect={() => addStudent(group)}>
          {t('groups.card.add_student_menu')}
        </MenuItem>
      )}
      {isAdmin && view.value === 'list' && (
        <MenuItem icon={PAGES.memberships.icon} onSelect={() => assignTier(group)}>
          {t('groups.card.assign_tier_menu')}
        </MenuItem>
      )}
      <MenuLine />
      <MenuItem icon={Archive} onSelect={() => archive(group)}>
        {t('common.archive')}
      </MenuItem>
      <MenuItem icon={Trash2} danger onSelect={() => remove(group)}>
        {t('common.delete')}
      </MenuItem>
    </Menu>
  );

  // The header's search can lead here with the name of another branch's group.
  const fitOf = searcher(list.search.value);
  // True if a group outside the chosen branch fits the search strictly better than `list.fit`; an
  // equal fit is not enough. `includes` compares by identity, which works because `groups` is
  // filtered from the same array. If nothing is found here, the hint then replaces the empty card;
  // otherwise it follows the results.
  const isElsewhere =
    list.search.value !== '' &&
    lists.data.groups.some(group => !groups?.includes(group) && fitOf(namesOf(group)) > list.fit);

  const addGroup = (
    <Button variant="primary" icon={Plus} onClick={() => setDialog({ kind: 'form' })}>
      {t('groups.add_btn')}
    </Button>
  );
  // The form and the student dialog get the groups of all branches from `lists.data`, not the
  // filtered ones. `leadsToStudents` and `isFirst` therefore speak of the whole centre: an empty
  // branch alone does not make a group the first.
  return (
    <>
      <PageHeader
        icon={PAGES.groups.icon}
        tone={PAGES.groups.accent}
        title={t('groups.page_title')}
        subtitle={t('groups.page_subtitle')}
        actions={
          <>
            <Button icon={Archive} onClick={() => navigate('/groups/archive')}>
              {t('groups.archived_btn')}
            </Button>
            <Button icon={Upload} onClick={() => setDialog({ kind: 'import' })}>
              {t('common.import')}
            </Button>
            {addGroup}
          </>
        }
      />
      <Filters>
        <SearchField {...list.search} placeholder={t('groups.search_placeholder')} />
        <GroupFilters filters={filters} />
        <div className="ms-auto flex">
          <ViewSwitch {...view} />
        </div>
      </Filters>
      <Pending operation={lists} />
      {list.found.length === 0 ? (
        !isElsewhere && (
          <Card>
            <EmptyList list={list} icon={PAGES.groups.icon} title={t('groups.empty')} action={addGroup} />
          </Card>
        )
      ) : view.value === 'list' ? (
        <GroupTable groups={list.paged} menuOf={menuOf} />
      ) : (
        <GroupGrid groups={list.paged} menuOf={menuOf} onAddStudent={isAdmin ? addStudent : undefined} />
      )}
      {isElsewhere && <InOtherBranch icon={PAGES.groups.icon} title={t('groups.in_other_branch')} />}
      <Pagination {...list.pager} />

      {dialog?.kind === 'form' && (
        <GroupFormDialog
          {...lists.data}
          source={dialog.source}
          asCopy={dialog.asCopy}
          leadsToStudents={isAdmin && lists.data.groups.length === 0}
          onSaved={lists.reload}
          onClose={close}
        />
      )}
      {dialog?.kind === 'student' && (
        <AddStudentToGroupDialog
          group={dialog.group}
          groups={lists.data.groups}
          grades={grades}
          isFirst={lists.data.groups.every(({ occupancyCount }) => occupancyCount === 0)}
          onAdded={lists.reload}
          onClose={close}
        />
      )}
      {dialog?.kind === 'exams' && <GroupExamsDialog group={dialog.group} onClose={close} />}
      {dialog?.kind === 'tier' && <BulkAssignTierDialog students={dialog.students} onClose={close} />}
      {dialog?.kind === 'import' && (
        <BulkImportDialog config={groupsImportConfig} onImported={lists.reload} onClose={close} />
      )}
    </>
  );
}

/**
 * Loads the three lists side by side. If one fails, the whole load fails, so the page never works
 * with half of them.
 */
async function loadLists() {
  const [groups, semesters, subjects] = await Promise.all([
    api.groups.list({ asShown: true }),
    api.semesters.list(),
    api.subjects.list(),
  ]);
  // Inactive subjects are dropped from the choices for the form, but groups that have one stay in
  // the list.
  return {
    groups: subjectsApart(groups),
    semesters,
    subjects: subjects.filter(({ status }) => status === 'active'),
  };
}

/**
 * Ended or otherwise inactive enrolments are left out. `||` also replaces an empty name by the
 * dash.
 */
async function loadMembers(groupId: string) {
  const enrolments = await api.subscriptions.listByGroup(groupId);
  return enrolments
    .filter(({ status }) => status === 'active')
    .map(({ studentId, student }) => ({ id: studentId, name: student?.fullName || '—' }));
}

/** Follows `?edit=<id>` and `?enrol=<id>` once, as soon as the groups are up to date: the group may be a new one. */
function useLinkedGroup(
  groups: Group[] | undefined,
  actions: Record<'edit' | 'enrol', (group: Group) => unknown>,
) {
  const [query, setQuery] = useSearchParams();
  // If the query has both, `edit` wins.
  const asked = (['edit', 'enrol'] as const).find(action => query.has(action));
  // An effect event sees the latest groups and actions, so the effect below need not depend on
  // them and run again whenever they change.
  const follow = useEffectEvent(() => {
    const group = asked && groups?.find(({ id }) => id === query.get(asked));
    if (group) actions[asked](group);
    // Runs even if no group was found, or the link would stay due. It empties the whole query, and
    // `replace` keeps the followed link out of the history, so going back does not open the dialog
    // again.
    setQuery({}, { replace: true });
  });
  const isDue = Boolean(asked && groups);
  // Clearing the query makes `isDue` false, which lets a later link on the same page set it off
  // once more.
  useEffect(() => {
    if (isDue) follow();
  }, [isDue]);
}
