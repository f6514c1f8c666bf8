import { Plus, Search } from 'lucide-react';
import { useState } from 'react';
import { STUDENTS_FOUND } from '../../../../common/students.ts';
import type { Student } from '../../../../db/schema/index.ts';
import type { GroupWithRelations } from '../../../../host/handlers/groups.ts';
import { useVerticalT } from '../../../shell/contexts/language.tsx';
import { useDebounced } from '../../../shell/data/debounced.ts';
import { Avatar, Button, EmptyState, Field, Input, Ltr, StatusBadge } from '../../../shell/kit/index.ts';
import { Pending } from '../../../shell/layout/Pending.tsx';
import { OtherSeats } from './OtherSeats.tsx';
import { PAGE_SIZE, useStudentList } from './student-list.ts';

interface StudentPickerProps {
  group: GroupWithRelations;
  groups: GroupWithRelations[];
  onAdd: (student: Student) => void;
  isAdding: (student: Student) => boolean;
  disabled: boolean;
}

export function StudentPicker({ group, groups, onAdd, isAdding, disabled }: StudentPickerProps) {
  const t = useVerticalT();
  const [search, setSearch] = useState('');
  const query = useDebounced(search.trim(), 250);
  const { listed, students, hasMore, loadMore, isCut } = useStudentList(query);

  return (
    <>
      <Field label={t('groups.add_student.search_label')} hint={t('groups.add_student.search_help')}>
        <Input
          value={search}
          onChange={setSearch}
          icon={Search}
          placeholder={t('groups.add_student.search_placeholder')}
          autoComplete="off"
          autoFocus
        />
      </Field>
      {/* Fixed height, so that the dialog doesn't move during a search. */}
      <div className="h-80 overflow-y-auto rounded-md border border-line">
        {!query && students.length > 0 && (
          <StatusBadge className="mx-3 mt-3 mb-1">
            {t('groups.add_student.showing_recent', { count: students.length })}
          </StatusBadge>
        )}
        <Pending operation={listed} />
        {listed.data && students.length === 0 && (
          <EmptyState
            icon={Search}
            title={t(
              query ? 'groups.add_student.no_results' : 'groups.add_student.showing_recent_use_search',
            )}
          />
        )}
        <ul className="divide-y divide-line">
          {students.map(student => (
            <li key={student.id} className="flex items-center gap-3 px-3 py-2">
              <Avatar name={student.fullName} />
              <div className="min-w-0 flex-1" id={student.id}>
                <div className="flex flex-wrap items-center gap-x-2 gap-y-0.5">
                  <p className="lines font-medium">
                    <bdi>{student.fullName}</bdi>
                  </p>
                  <OtherSeats group={group} groups={groups} groupIds={student.groupIds} />
                </div>
                <p className="hint">
                  <Ltr>{student.phone || '—'}</Ltr> • {t('groups.add_student.parent_label')}{' '}
                  <Ltr>{student.parentPhone || '—'}</Ltr>
                </p>
              </div>
              {student.groupIds?.includes(group.id) && (
                <StatusBadge variant="success">{t('groups.add_student.enrolled')}</StatusBadge>
              )}
              <Button
                size="sm"
                icon={Plus}
                aria-describedby={student.id}
                busy={isAdding(student)}
                disabled={disabled && !isAdding(student)}
                onClick={() => onAdd(student)}
              >
                {t(isAdding(student) ? 'groups.add_student.adding' : 'groups.add_student.add_btn')}
              </Button>
            </li>
          ))}
          {hasMore && (
            <li className="grid p-1.5">
              <Button variant="ghost" busy={loadMore.busy} onClick={() => loadMore()}>
                {loadMore.busy
                  ? t('groups.add_student.loading_more')
                  : t('groups.add_student.load_more', { count: PAGE_SIZE })}
              </Button>
            </li>
          )}
        </ul>
        {isCut && (
          <p className="hint border-line border-t p-3">
            {t('groups.add_student.may_be_more', { count: STUDENTS_FOUND })}
          </p>
        )}
      </div>
    </>
  );
}
