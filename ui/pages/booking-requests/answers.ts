import { isRecord } from '../../../common/input.ts';
import { type Language, translate } from '../../../common/texts.ts';
import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { api } from '../../shell/data/api.ts';
import { formFieldsOf, loadFormConfig, resolveFieldOptions } from '../public-booking/index.ts';

export type Questions = Awaited<ReturnType<typeof loadQuestions>>;

/** A request holds the values of the chosen options; their labels are in the centre's form. */
export async function loadQuestions() {
  const fields = formFieldsOf(await loadFormConfig());
  const offersSubjects = fields.some(({ source }) => source === 'subjects');
  const subjects = offersSubjects ? await api.subjects.listPublic().catch(() => []) : [];
  return { fields, subjects, grades: [] }; // a grade's value is its name
}

/** Nothing says that a stranger's answers have the shape that our form gives them. */
const asText = (value: unknown) =>
  value && typeof value === 'object' ? JSON.stringify(value) : String(value ?? '');

/** What the form builder gives an option, unless staff write it anew: it means nothing to anybody. */
const MADE_VALUE = /^opt_\d+$/;

/**
 * The answers to the centre's own questions, in the words that the family read. Older answers lack them: their options
 * are looked up in the form, and shown by their values where it no longer has them.
 */
export function describeAnswers(
  { customAnswers }: ListedRequest,
  questions: Questions | undefined,
  language: Language,
) {
  if (!isRecord(customAnswers)) return [];
  return Object.entries(customAnswers).map(([id, answer]) => {
    const field = questions?.fields.find(asked => asked.id === id);
    const options = questions && field ? resolveFieldOptions(field, questions, language) : [];
    const words = [answer?.words].flat();
    const isDeleted = (value: string) => questions && MADE_VALUE.test(value);
    const named = (chosen: unknown, i: number) =>
      asText(words[i]) ||
      options.find(({ value }) => value === chosen)?.label ||
      (isDeleted(asText(chosen))
        ? translate(language, 'booking_requests.row.deleted_option')
        : asText(chosen));
    return { id, label: asText(answer?.label) || id, text: [answer?.value].flat().map(named).join(', ') };
  });
}
