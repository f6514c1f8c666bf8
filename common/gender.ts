import type { Gender, Group } from '../db/schema/academic.ts';
import { choiceOf, TEACHER_GENDERS, valueReader } from './import-rules.ts';

/** What sheets and forms say in Arabic. */
export const genderValueMap: Record<string, Group['gender']> = {
  ذكر: 'male',
  ولد: 'male',
  بنين: 'male',
  أنثى: 'female',
  انثى: 'female',
  بنت: 'female',
  بنات: 'female',
  مختلط: 'mixed',
  مشترك: 'mixed',
};

const translated = valueReader(genderValueMap);

/** A person's gender, as a cell or an option says it. */
export const readGender = (word: string): Gender | undefined => choiceOf(TEACHER_GENDERS, translated(word));

/** A group for one gender, or null: whoever has no gender stored passes everywhere. */
export const singleGender = (group?: Pick<Group, 'gender'> | null) =>
  group?.gender && group.gender !== 'mixed' ? group.gender : null;

export function takesGender(group: Pick<Group, 'gender'>, gender?: Gender | '' | null) {
  const only = singleGender(group);
  return !only || !gender || gender === only;
}
