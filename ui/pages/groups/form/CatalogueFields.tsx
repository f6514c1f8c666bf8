import { Link } from 'react-router-dom';
import type { GroupWithRelations } from '../../../../host/handlers/groups.ts';
import { type TextKey, useVerticalT } from '../../../shell/contexts/language.tsx';
import { api } from '../../../shell/data/api.ts';
import type { FormState } from '../../../shell/data/form.ts';
import { useOperation } from '../../../shell/data/operations.ts';
import { optionOf } from '../../../shell/data/options.ts';
import { Field, SearchSelect } from '../../../shell/kit/index.ts';
import type { GroupValues } from './values.ts';

export interface Named {
  id: string;
  name: string;
}

interface CatalogueFieldsProps {
  form: FormState<GroupValues>;
  source?: GroupWithRelations;
  semesters: Named[];
  subjects: Named[];
  /** What the chosen semester means for the group's lessons, bookings or students. */
  semesterWarning?: string;
  /** Whom the group has, unless it is new. */
  formerTeacherId?: string | null;
}

export function CatalogueFields(props: CatalogueFieldsProps) {
  const { form, source, semesters, subjects, semesterWarning, formerTeacherId } = props;
  const t = useVerticalT();
  const { subjectId, teacherId } = form.values;
  const teachers = useOperation(
    () => (subjectId ? api.groups.teachersForSubject(subjectId) : undefined),
    [subjectId],
    { silent: true },
  );
  const noTeachers = !teachers.loading && !teachers.data?.length;

  const missing = (text: TextKey, to: '/semesters' | '/subjects') => (
    <span className="text-warning-ink">
      {t(text)}{' '}
      <Link to={to} className="font-medium text-primary-ink underline">
        {t(to === '/semesters' ? 'groups.form.go_to_semesters' : 'groups.form.go_to_subjects')}
      </Link>
    </span>
  );

  return (
    <>
      <Field
        label={t('groups.form.semester_label')}
        required
        hint={
          (semesterWarning || semesters.length === 0) && (
            <span className="text-warning-ink">
              {semesterWarning} {semesters.length === 0 && missing('groups.form.no_semesters', '/semesters')}
            </span>
          )
        }
      >
        <SearchSelect
          {...form.bind('semesterId')}
          options={toOptions(semesters, source?.semester)}
          placeholder={t('groups.form.select_semester')}
        />
      </Field>
      <Field
        label={t('groups.form.subject_label')}
        required
        hint={subjects.length === 0 && missing('groups.form.no_subjects', '/subjects')}
      >
        <SearchSelect
          value={subjectId}
          onChange={id => form.set({ subjectId: id, teacherId: '' })}
          options={toOptions(subjects, source?.subject)}
          placeholder={t('groups.form.select_subject')}
        />
      </Field>
      <Field
        label={t('groups.form.teacher_label')}
        required
        hint={
          formerTeacherId && teacherId && teacherId !== formerTeacherId ? (
            <span className="text-warning-ink">{t('groups.form.teacher_changed')}</span>
          ) : subjectId ? (
            noTeachers && missing('groups.form.no_teachers_for_subject', '/subjects')
          ) : (
            t('groups.form.teacher_help')
          )
        }
      >
        <SearchSelect
          {...form.bind('teacherId')}
          options={toOptions(teachers.data, subjectId === source?.subjectId ? source.teacher : null)}
          placeholder={t(subjectId ? 'groups.form.select_teacher' : 'groups.form.choose_subject_first')}
          pending={teachers.loading && t('common.loading')}
          disabled={!subjectId}
        />
      </Field>
    </>
  );
}

/** Adds the group's current record if it is archived: otherwise the field would look empty. */
function toOptions(offered: Named[] = [], present?: Named | null) {
  const all = !present || offered.some(({ id }) => id === present.id) ? offered : [...offered, present];
  return all.map(optionOf);
}
