import { Layers, Pencil, Plus, Trash2, X } from 'lucide-react';
import { useRef, useState } from 'react';
import type { Grade } from '../../../db/schema/index.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDelete } from '../../shell/data/delete.ts';
import type { Message } from '../../shell/data/errors.ts';
import { useForm } from '../../shell/data/form.ts';
import { orderBy } from '../../shell/data/list.ts';
import { refuse, useAction, useOperation } from '../../shell/data/operations.ts';
import { listNames } from '../../shell/display/format.ts';
import { Button, Card, EmptyState, Form, IconButton, Input, once } from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';

const byName = orderBy((grade: Grade) => grade.name);
type LeftBehind = Awaited<ReturnType<typeof api.grades.delete>>['leftBehind'];
const checkedName = (text: string) => text.trim() || refuse('settings.grades.name_required');

export function GradesManagerCard() {
  const { t } = useLanguage();
  const tellChange = useTellChange();
  const [name, setName] = useState('');
  const nameField = useRef<HTMLInputElement>(null);
  const [renamedId, setRenamedId] = useState<string>();
  const grades = useOperation(api.grades.listAll, [], { failed: 'settings.grades.load_failed' });

  const add = useAction((text: string) => api.grades.create({ name: checkedName(text), status: 'active' }), {
    done: 'settings.grades.added',
    failed: 'settings.grades.add_failed',
    after: grades.reload,
  });
  /** Empties the field at once, so that the next grade can be typed while this one is being saved. */
  async function submit() {
    setName('');
    nameField.current?.focus();
    if (!(await add(name))) setName(typed => typed || name);
  }
  const remove = useDelete({
    remove: ({ id }: Grade) => api.grades.delete(id),
    question: 'settings.grades.delete_confirm',
    nameOf: ({ name }) => name,
    done: ({ leftBehind }, { name }) => tellChange('deleted', name, leftBehind),
    failed: 'settings.grades.delete_failed',
    after: grades.reload,
  });

  return (
    <Card
      icon={Layers}
      tone="sky"
      title={t('settings.grades.title')}
      description={t('settings.grades.description')}
      className="max-w-3xl"
    >
      <div className="mb-3 flex gap-2">
        <Input
          ref={nameField}
          className="flex-1"
          value={name}
          onChange={setName}
          placeholder={t('settings.grades.add_placeholder')}
          aria-label={t('settings.grades.add_placeholder')}
        />
        <Button variant="primary" icon={Plus} busy={add.busy && !name} onClick={once(submit)}>
          {t('settings.grades.add_btn')}
        </Button>
      </div>
      {!grades.data && <Pending operation={grades} label={t('settings.grades.loading')} />}
      {grades.data?.length === 0 && <EmptyState icon={Layers} title={t('settings.grades.empty')} />}
      <ul className="divide-y divide-line">
        {grades.data?.toSorted(byName).map(grade => (
          <li key={grade.id} className="flex items-center gap-2 py-2">
            {grade.id === renamedId ? (
              <RenameForm grade={grade} onSaved={grades.reload} onClose={() => setRenamedId(undefined)} />
            ) : (
              <>
                <span className="flex-1 lines font-medium">
                  <bdi>{grade.name}</bdi>
                </span>
                <Button size="sm" variant="ghost" icon={Pencil} onClick={() => setRenamedId(grade.id)}>
                  {t('common.edit')}
                </Button>
                <Button size="sm" variant="danger-quiet" icon={Trash2} onClick={() => remove(grade)}>
                  {t('common.delete')}
                </Button>
              </>
            )}
          </li>
        ))}
      </ul>
    </Card>
  );
}

/** Students and subjects store the grade's name, so staff are told how many keep the old one. */
function useTellChange() {
  const t = useVerticalT();
  return (change: 'updated' | 'deleted', name: string, leftBehind: LeftBehind): Message => {
    const holders = (['students', 'subjects'] as const)
      .filter(kind => leftBehind[kind] > 0)
      .map(kind => `${t(`nav.${kind}`)} (${leftBehind[kind]})`);
    if (holders.length === 0) return `settings.grades.${change}`;
    const params = { holders: listNames(holders), name };
    return { key: `settings.grades.${change}_alone`, params, tone: 'warning' };
  };
}

function RenameForm({ grade, onSaved, onClose }: { grade: Grade; onSaved: () => void; onClose: () => void }) {
  const { t } = useLanguage();
  const tellChange = useTellChange();
  const form = useForm({
    initial: { name: grade.name },
    save: ({ name }) => api.grades.update(grade.id, { name: checkedName(name) }),
    done: ({ leftBehind }) => tellChange('updated', grade.name, leftBehind),
    failed: 'settings.grades.update_failed',
    close: onClose,
    after: onSaved,
  });
  return (
    <Form className="contents" onSubmit={form.submit}>
      <Input
        {...form.bind('name')}
        size="sm"
        className="flex-1"
        aria-label={t('common.name')}
        autoFocus
        readOnly={form.busy}
      />
      <Button type="submit" size="sm" variant="soft" busy={form.busy}>
        {t('common.save')}
      </Button>
      <IconButton icon={X} size="sm" label={t('common.cancel')} onClick={onClose} />
    </Form>
  );
}
