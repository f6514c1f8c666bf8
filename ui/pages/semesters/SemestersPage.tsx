import { Archive, Eye, Pencil, Plus, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useNavigate } from 'react-router-dom';
import type { Semester } from '../../../db/schema/index.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { useList } from '../../shell/data/list.ts';
import { useAction, useOperation } from '../../shell/data/operations.ts';
import {
  Button,
  CardGrid,
  Filters,
  MenuItem,
  PageHeader,
  Pagination,
  SearchField,
  StatusBadge,
} from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { SemesterCard } from './SemesterCard.tsx';
import { SemesterDetails } from './SemesterDetails.tsx';
import { SemesterForm } from './SemesterForm.tsx';

/** `embedded`: in a tab of another page, without its own header. */
export default function SemestersPage({ embedded = false }: { embedded?: boolean }) {
  const t = useVerticalT();
  const navigate = useNavigate();
  const [edited, setEdited] = useState<Semester | 'new'>();
  const [shown, setShown] = useState<Semester>();

  const semesters = useOperation(api.semesters.list, [], { failed: 'semesters.toast.load_failed' });
  const list = useList(semesters.data, { searchIn: semester => semester.name, pageSize: 8 });

  const archive = useAction(({ id }: Semester) => api.semesters.archive(id), {
    done: 'semesters.toast.archived',
    failed: 'semesters.toast.archive_failed',
    after: semesters.reload,
  });
  const remove = useDelete({
    remove: ({ id }: Semester) => api.semesters.delete(id),
    usedBy: { count: ({ id }) => api.semesters.countGroups(id), refusal: 'semesters.toast.has_groups' },
    question: 'semesters.delete_confirm',
    nameOf: ({ name }) => name,
    done: 'semesters.toast.deleted',
    failed: 'semesters.toast.delete_failed',
    after: semesters.reload,
  });

  if (!semesters.data) return <Pending operation={semesters} />;

  const actions = (
    <>
      <Button icon={Archive} onClick={() => navigate('/semesters/archive')}>
        {t('semesters.archived_btn')}
      </Button>
      <Button variant="primary" icon={Plus} onClick={() => setEdited('new')}>
        {t('semesters.add_btn')}
      </Button>
    </>
  );
  return (
    <>
      {!embedded && (
        <PageHeader
          icon={PAGES.semesters.icon}
          tone={PAGES.semesters.accent}
          title={t('semesters.page_title')}
          subtitle={t('semesters.page_subtitle')}
          actions={actions}
        />
      )}
      <Filters>
        <SearchField {...list.search} placeholder={t('semesters.search_placeholder')} />
        {embedded && <div className="ms-auto flex gap-2">{actions}</div>}
      </Filters>
      <CardGrid>
        {list.paged.map(semester => (
          <SemesterCard
            key={semester.id}
            semester={semester}
            badge={<StatusBadge variant="success">{t('common.active')}</StatusBadge>}
          >
            <MenuItem icon={Eye} onSelect={() => setShown(semester)}>
              {t('common.view_details')}
            </MenuItem>
            <MenuItem icon={Pencil} onSelect={() => setEdited(semester)}>
              {t('common.edit')}
            </MenuItem>
            <MenuItem icon={Archive} onSelect={() => archive(semester)}>
              {t('common.archive')}
            </MenuItem>
            <MenuItem icon={Trash2} danger onSelect={() => remove(semester)}>
              {t('common.delete')}
            </MenuItem>
          </SemesterCard>
        ))}
      </CardGrid>
      <Pagination {...list.pager} />

      {edited && (
        <SemesterForm
          semester={edited === 'new' ? undefined : edited}
          onSaved={semesters.reload}
          onClose={() => setEdited(undefined)}
        />
      )}
      {shown && <SemesterDetails semester={shown} onClose={() => setShown(undefined)} />}
    </>
  );
}
