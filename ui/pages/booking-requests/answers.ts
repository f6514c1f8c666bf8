import { isRecord } from '../../../common/input.ts';
import type { Language } from '../../../common/texts.ts';
import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { api } from '../../shell/data/api.ts';
import { formFieldsOf, loadFormConfig, resolveFieldOptions } from '../public-booking/index.ts';

export type Questions = Awaited<ReturnType<typeof loadQuestions>>;

/** For the labels of chosen options: older requests have only their values. */
export async function loadQuestions() {
  const fields = formFieldsOf(await loadFormConfig());
  const offersSubjects = fields.some(({ source }) => source === 'subjects');
  const subjects = offersSubjects ? await api.subjects.listPublic().catch(() => []) : [];
  return { fields, subjects, grades: [] }; // a grade's value is its name
}

/** Answers come from outside, and may have any type. */
const asText = (value: unknown) =>
  value && typeof value === 'object' ? JSON.stringify(value) : String(value ?? '');

/**
 * The answers to the centre's own questions, in the words that the family read. Older answers don't have these words:
 * then the options' labels are taken from the form, or their values if the form no longer has them.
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
    const named = (chosen: unknown, i: number) =>
      asText(words[i]) || options.find(({ value }) => value === chosen)?.label || asText(chosen);
    return { id, label: asText(answer?.label) || id, text: [answer?.value].flat().map(named).join(', ') };
  });
}
