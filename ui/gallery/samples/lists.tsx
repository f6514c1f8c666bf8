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

const COLUMNS = { name: 'text', phone: 'phone', email: 'text', status: 'status', actions: 'menu' } as const;

export function Rows() {
  const say = useSay();
  const { t } = useLanguage();
  const [reachable, setReachable] = useState(false);
  const [deleted, setDeleted] = useState<string>();
  const found = useMemo(
    () => STUDENTS.filter(({ email, phone }) => (!reachable || email) && phone !== deleted),
    [reachable, deleted],
  );
  const { page, setPage, paged, total, pageSize } = usePagination(found, 5);
  return (
    <div className="grid gap-4 lg:col-span-2">
      <FilterPills
        options={['all', 'reachable']}
        value={reachable ? 'reachable' : 'all'}
        onChange={name => setReachable(name === 'reachable')}
        labelOf={name => (name === 'all' ? t('common.all') : say('ليهم إيميل', 'With e-mail'))}
      />
      <Table columns={COLUMNS} headOf={column => t(`common.${column}`)}>
        <tbody>
          {paged.map(student => (
            <tr key={student.phone}>
              <td className="name">
                <bdi>{say(student.ar, student.en)}</bdi>
              </td>
              <td>
                <Ltr>{student.phone}</Ltr>
              </td>
              <td className="muted">
                <Ltr>{student.email}</Ltr>
              </td>
              <td>
                <StatusBadge variant="success">{t('common.active')}</StatusBadge>
              </td>
              <td className="tight">
                <Menu>
                  <MenuItem icon={Pencil} onSelect={() => {}}>
                    {t('common.edit')}
                  </MenuItem>
                  <MenuItem icon={Trash2} danger onSelect={() => setDeleted(student.phone)}>
                    {t('common.delete')}
                  </MenuItem>
                </Menu>
              </td>
            </tr>
          ))}
        </tbody>
      </Table>
      <Pagination currentPage={page} totalItems={total} pageSize={pageSize} onPageChange={setPage} />
    </div>
  );
}

export function Ticked() {
  const say = useSay();
  const { t } = useLanguage();
  const selection = useSelection();
  const view = useStoredView('morvelo_gallery_view');
  const shown = STUDENTS.slice(0, 3);
  return (
    <Card flush title={say('الطلاب', 'Students')} actions={<ViewSwitch {...view} />}>
      <Table bare>
        <thead>
          <tr>
            <th className="tight">
              <Checkbox
                {...selection.boxOf(shown.map(student => student.phone))}
                aria-label={t('common.select_all')}
              />
            </th>
            <th>{t('common.name')}</th>
          </tr>
        </thead>
        <tbody>
          {shown.map(({ phone, ar, en }) => (
            <tr key={phone} aria-selected={selection.has(phone)}>
              <td className="tight">
                <Checkbox {...selection.boxOf([phone])} aria-label={say(ar, en)} />
              </td>
              <td className="name">{say(ar, en)}</td>
            </tr>
          ))}
        </tbody>
      </Table>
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

const STUDENTS = Array.from({ length: 12 }, (_, index) => ({
  ar: `يوسف عبد الرحمن ${index + 1}`,
  en: `Youssef Abdelrahman ${index + 1}`,
  phone: `+2010055501${index + 10}`,
  email: index % 3 ? 'shafei.family@example.com' : null,
}));
