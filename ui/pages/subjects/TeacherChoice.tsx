/*
 * Lets the user tick the teachers of a subject. The selection lives in the parent as a list of
 * ids: `value` comes in, and each tick sends a new array through onChange. Chosen names appear
 * above the search field, whatever the search currently finds.
 */
import { useMemo } from 'react';
import type { Teacher } from '../../../db/schema/index.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useList } from '../../shell/data/list.ts';
import { namesApart } from '../../shell/display/tell-apart.ts';
import { Checkbox, SearchField } from '../../shell/kit/index.ts';

/**
 * Applies only while the search is blank. Of 30 teachers the first 20 show with a hint; a search
 * shows all its matches, even if there are more than 20.
 */
const LIMIT = 20;

interface TeacherChoiceProps {
  teachers: Teacher[];
  /** The subject's current teachers. Archived ones aren't in `teachers`, but stay selected. */
  assigned?: Pick<Teacher, 'id' | 'name'>[];
  /**
   * Ids in the order of selection: a tick appends, so ['a'] plus 'b' gives ['a', 'b'], and
   * unticking filters the id out.
   */
  value: string[];
  onChange: (ids: string[]) => void;
}

export function TeacherChoice({ teachers: given, assigned = [], value, onChange }: TeacherChoiceProps) {
  const t = useVerticalT();
  // Keeps the same array between renders until the prop changes.
  const teachers = useMemo(() => namesApart(given), [given]);
  const { found, search } = useList(teachers, { searchIn: teacher => teacher.name });
  const shown = search.value.trim() ? found : found.slice(0, LIMIT);
  // Later entries win in a Map, so a teacher in both lists gets the name from `teachers`, and one
  // found only in `assigned` still has a name.
  const names = new Map([...assigned, ...teachers].map(({ id, name }) => [id, name]));
  return (
    <fieldset className="grid min-w-0 gap-2" aria-label={t('subjects.form.assign_teachers')}>
      <p className="flex items-center justify-between">
        <span className="label">{t('subjects.form.assign_teachers')}</span>
        <span className="hint">{t('subjects.form.selected_count', { count: value.length })}</span>
      </p>
      {value.length > 0 && (
        <ul className="flex flex-wrap gap-2">
          {value.map(id => (
            <li key={id} className="badge tone-neutral">
              {names.get(id)}
            </li>
          ))}
        </ul>
      )}
      <SearchField {...search} placeholder={t('subjects.form.teacher_search_placeholder')} />
      {shown.length < found.length && (
        <p className="hint">{t('subjects.form.showing_first', { limit: LIMIT, total: found.length })}</p>
      )}
      <div className="grid h-48 grid-cols-2 content-start gap-2 overflow-y-auto rounded-md border border-line p-3">
        {shown.map(({ id, name }) => (
          <Checkbox
            key={id}
            label={name}
            checked={value.includes(id)}
            onChange={checked => onChange(checked ? [...value, id] : value.filter(other => other !== id))}
          />
        ))}
        {shown.length === 0 && (
          <p className="col-span-2 text-ink-3">{t('subjects.form.no_teachers_match')}</p>
        )}
      </div>
    </fieldset>
  );
}
