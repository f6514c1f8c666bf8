/*
 * Shows list handling on a small generated set of students: filtering with paging, ticking rows,
 * and reordering cards. In the paged table, rows pass through the filter first and are cut into
 * pages afterwards, so the total counts matches and not all students. The ticked table takes its
 * checkboxes, row highlighting and selection bar from one selection object. The generated set is
 * never modified; each component keeps its changes in its own state.
 */
import { Pencil, Send, Trash2 } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import {
  Button,
  Card,
  Checkbox,
  FilterPills,
  Ltr,
  Menu,
  MenuItem,
  Pagination,
  ReorderHandle,
  ReorderList,
  SelectionBar,
  StatusBadge,
  Table,
  usePagination,
  useSelection,
  useStoredView,
  ViewSwitch,
} from '../../shell/kit/index.ts';
import { useSay } from './say.ts';

/**
 * The keys do double duty: headOf turns each into a translation key such as common.phone, and
 * cellsOf must return a cell under the same name. A new column therefore needs an entry in both
 * places. The as const keeps kinds like 'menu' as literals instead of plain strings.
 */
const COLUMNS = {
  name: 'name',
  phone: 'phone',
  email: { kind: 'text', className: 'muted' },
  status: 'status',
  actions: 'menu',
} as const;

export function Rows() {
  const say = useSay();
  const { t } = useLanguage();
  const [reachable, setReachable] = useState(false);
  // Deleting merely records an id to hide, so the row is back after a remount.
  const [deleted, setDeleted] = useState<string>();
  // An e-mail is required only when reachable is on; a null one then drops the row. That leaves 8
  // of 12 students. STUDENTS is a module constant, so it is not needed among the dependencies.
  const found = useMemo(
    () => STUDENTS.filter(({ email, id }) => (!reachable || email) && id !== deleted),
    [reachable, deleted],
  );
  // Five rows per page: 12 students make pages of 5, 5 and 2, and the 8 with an e-mail make 5 and
  // 3.
  const { page, setPage, paged, total, pageSize } = usePagination(found, 5);
  return (
    <div className="grid gap-4 lg:col-span-2">
      <FilterPills
        options={['all', 'reachable']}
        value={reachable ? 'reachable' : 'all'}
        onChange={name => setReachable(name === 'reachable')}
        labelOf={name => (name === 'all' ? t('common.all') : say('ليهم إيميل', 'With e-mail'))}
      />
      <Table
        columns={COLUMNS}
        headOf={column => t(`common.${column}`)}
        rows={paged}
        cellsOf={student => ({
          name: say(student.ar, student.en),
          phone: student.phone,
          email: <Ltr>{student.email}</Ltr>,
          status: <StatusBadge variant="success">{t('common.active')}</StatusBadge>,
          actions: (
            <Menu>
              <MenuItem icon={Pencil} onSelect={() => {}}>
                {t('common.edit')}
              </MenuItem>
              <MenuItem icon={Trash2} danger onSelect={() => setDeleted(student.id)}>
                {t('common.delete')}
              </MenuItem>
            </Menu>
          ),
        })}
      />
      <Pagination currentPage={page} totalItems={total} pageSize={pageSize} onPageChange={setPage} />
    </div>
  );
}

export function Ticked() {
  const say = useSay();
  const { t } = useLanguage();
  // The header checkbox is bound to all three shown ids and each row's checkbox to a list of one,
  // so both work on the same set of ids. The bar appears once that set is not empty, and its clear
  // button empties it through the same object.
  const selection = useSelection();
  const view = useStoredView('morvelo_gallery_view');
  const shown = STUDENTS.slice(0, 3);
  return (
    <Card flush title={say('الطلاب', 'Students')} actions={<ViewSwitch {...view} />}>
      <Table
        bare
        columns={{ box: 'box', name: 'name' }}
        headOf={column =>
          column === 'box' ? (
            <Checkbox {...selection.boxOf(shown.map(({ id }) => id))} aria-label={t('common.select_all')} />
          ) : (
            t('common.name')
          )
        }
        rows={shown}
        isSelected={({ id }) => selection.has(id)}
        cellsOf={({ id, ar, en }) => ({
          box: <Checkbox {...selection.boxOf([id])} aria-label={say(ar, en)} />,
          name: say(ar, en),
        })}
      />
      {selection.ids.length > 0 && (
        <SelectionBar
          label={`${selection.ids.length} ${say('محدد', 'selected')}`}
          hint={say('حدد طلاب أكتر', 'Pick more students')}
          onClear={selection.clear}
        >
          <Button variant="primary" size="sm" icon={Send}>
            {t('common.send')}
          </Button>
        </SelectionBar>
      )}
    </Card>
  );
}

export function Order() {
  const say = useSay();
  // Ids are strings and travel with their cards. The visible number is the id, not the position,
  // so moving the second card to the front reads 2, 1, 3, 4.
  const [questions, setQuestions] = useState(['1', '2', '3', '4'].map(id => ({ id })));
  return (
    <ReorderList items={questions} onReorder={setQuestions}>
      {({ id }) => (
        <div className="card flex items-center gap-2 p-3">
          <ReorderHandle />
          {say('سؤال', 'Question')} {id}
        </div>
      )}
    </ReorderList>
  );
}

/**
 * Declared after the components that use it, which works because they read it when rendering, once
 * the module has finished loading; reading it in top-level code above would throw. Adding 10 to
 * the index keeps phone endings at two digits, from 10 to 21. Indexes 0, 3, 6 and 9 get a null
 * e-mail, giving the filter something to remove.
 */
const STUDENTS = Array.from({ length: 12 }, (_, index) => ({
  id: String(index),
  ar: `يوسف عبد الرحمن ${index + 1}`,
  en: `Youssef Abdelrahman ${index + 1}`,
  phone: `+2010055501${index + 10}`,
  email: index % 3 ? 'shafei.family@example.com' : null,
}));
