import { hasSeat } from '../../../common/group-state.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { orderBy } from '../../shell/data/list.ts';
import { endedLast, optionsByName } from '../../shell/data/options.ts';
import { isolated } from '../../shell/display/format.ts';
import { formatDay } from '../../shell/display/instants.ts';
import { namesApart, withBranch } from '../../shell/display/tell-apart.ts';
import { Field, SearchSelect } from '../../shell/kit/index.ts';
import type { GroupForCode } from './codes.ts';

type Choice = Record<'teacherId' | 'subjectId' | 'groupId', string>;

interface GroupCascadeSelectProps {
  groups: GroupForCode[];
  choice: Choice;
  errors: Partial<Choice>;
  onChange: (changes: Partial<Choice>) => void;
}

/** Groups can have the same name, so teacher and subject are chosen first. */
export function GroupCascadeSelect({ groups, choice, errors, onChange }: GroupCascadeSelectProps) {
  const t = useVerticalT();
  const { teacherId, subjectId, groupId } = choice;
  const ofTeacher = groups.filter(({ teacher }) => teacher?.id === teacherId);
  const ofSubject = ofTeacher.filter(({ subject }) => subject?.id === subjectId);
  const byName = endedLast(ofSubject.toSorted(orderBy(({ name }) => name)), t);
  const offered = namesApart(byName.map(withBranch), t).map(group => {
    const { id, name, ownName, last, capacity, occupancyCount, membersOnly } = group;
    const label = t('booking_codes.form.group_with_capacity', { name, capacity });
    const option = { value: id, name: ownName, known: group, label, last };
    if (hasSeat(capacity, occupancyCount)) return option;
    const mark = t(membersOnly ? 'booking_codes.form.members_only' : 'transfer.full_marker');
    // Found last if it takes no booking: "Sat 4" then means the next term's group of this name.
    return { ...option, label: `${label} · ${mark}`, last: last || !membersOnly };
  });
  const term = ofSubject.find(({ id }) => id === groupId)?.semester;

  return (
    <>
      <Field label={t('booking_codes.form.teacher_label')} required error={errors.teacherId}>
        <SearchSelect
          value={teacherId}
          onChange={id => onChange({ teacherId: id, subjectId: '', groupId: '' })}
          options={optionsByName(groups.map(({ teacher }) => teacher))}
          placeholder={t('booking_codes.form.select_teacher')}
        />
      </Field>
      <Field label={t('booking_codes.form.subject_label')} required error={errors.subjectId}>
        <SearchSelect
          value={subjectId}
          onChange={id => onChange({ subjectId: id, groupId: '' })}
          options={optionsByName(ofTeacher.map(({ subject }) => subject))}
          placeholder={t(
            teacherId ? 'booking_codes.form.select_subject' : 'booking_codes.form.pick_teacher_first',
          )}
          disabled={!teacherId}
        />
      </Field>
      <Field
        label={t('booking_codes.form.group_label')}
        required
        error={errors.groupId}
        hint={
          term &&
          t('booking_codes.form.valid_for_term', {
            term: isolated(term.name),
            day: isolated(formatDay(term.endDate)),
          })
        }
      >
        <SearchSelect
          value={groupId}
          onChange={id => onChange({ groupId: id })}
          options={offered}
          placeholder={t(
            subjectId ? 'booking_codes.form.select_group' : 'booking_codes.form.pick_subject_first',
          )}
          disabled={!subjectId}
        />
      </Field>
    </>
  );
}
