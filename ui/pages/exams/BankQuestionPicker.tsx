/*
 * Adds questions from a question bank to an exam, either ticked by hand or drawn at random. The
 * chosen bank decides which questions are loaded, the tag narrows them for both modes, and the
 * random mode narrows them further by kind, by what the exam has already and by what is
 * unfinished. One form serves both modes: its button shows how many questions would go in, and
 * saving sends their ids. The ticks are held here, above the rows, so they outlast a change of
 * mode or tag.
 */
import { useState } from 'react';
import { withoutUnseen } from '../../../common/input.ts';
import { findGap } from '../../../common/questions.ts';
import type { BankQuestion } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { type FormState, useForm } from '../../shell/data/form.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { inLanguage } from '../../shell/display/bilingual.ts';
import {
  Field,
  FieldRow,
  FilterPills,
  FormDialog,
  NumberInput,
  Select,
  Tabs,
  useSelection,
} from '../../shell/kit/index.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { kindOptions, type Question } from '../questions/index.ts';
import { BankQuestionRows } from './BankQuestionRows.tsx';
import type { OpenExam } from './exam.ts';
import { PULL_REFUSALS } from './refusals.ts';

interface BankQuestionPickerProps {
  exam: OpenExam;
  onInserted: () => void;
  onClose: () => void;
}

export function BankQuestionPicker({ exam, onInserted, onClose }: BankQuestionPickerProps) {
  const { t, language } = useLanguage();
  const [chosenId, setChosenId] = useState<string>();
  const [mode, setMode] = useState<'browse' | 'random'>('browse');
  const [tag, setTag] = useState<string>();
  const selection = useSelection();

  const banks = useOperation(api.questionBanks.list, []);
  // The first bank is shown until another is chosen. Without any bank this is undefined, and no
  // questions are requested.
  const bankId = chosenId ?? banks.data?.[0]?.id;
  const questions = useOperation(() => (bankId ? api.bankQuestions.list(bankId) : undefined), [bankId]);

  const all = questions.data ?? [];
  const tags = [...new Set(all.flatMap(question => question.tags))].sort();
  const visible = all.filter(question => !tag || question.tags.includes(tag));
  // Starts from `visible`, so the chosen tag limits the random draw as well. An empty kind matches
  // every question.
  const matching = ({ kind }: Sample) => visible.filter(({ questionType }) => !kind || questionType === kind);
  // Also compared by their texts: questions of a copied exam have no `sourceBankQuestionId`.
  const taken = new Set(exam.questions.flatMap(row => [row.sourceBankQuestionId, wordingOf(row)]));
  // Either match is enough: the id finds a question pulled from this bank row even if its text was
  // edited since, the wording finds one that has no link to the bank.
  const isTaken = (row: BankQuestion) => taken.has(row.id) || taken.has(wordingOf(row));
  // The steps build on each other, and the differences between them are shown to the user. If 20
  // questions match and 5 are in the exam, 15 are fresh; if 3 of those have a gap, the pool is 12,
  // and the form reports 5 taken and 3 unfinished.
  const freshOf = (sample: Sample) => matching(sample).filter(row => !isTaken(row));
  const poolOf = (sample: Sample) => freshOf(sample).filter(row => !findGap(row));
  const form = useForm({
    initial: { count: 10, kind: '' } as Sample,
    guarded: false,
    // The random draw is made here, on submitting, so what was shown before is only a number. In
    // the other mode the ticked ids are sent, including those hidden by a tag chosen later.
    save: sample =>
      api.exams.addQuestionsFromBank(
        exam.id,
        mode === 'random' ? drawIds(poolOf(sample), sample.count ?? 1) : selection.ids,
      ),
    // Reports the count that the call returned, not the number asked for.
    done: ({ inserted }) => ({ key: 'exams.questions.bank_inserted', params: { n: inserted } }),
    codes: PULL_REFUSALS,
    close: onClose,
    after: onInserted,
  });
  const pool = poolOf(form.values);
  const fresh = freshOf(form.values);
  // The number on the submit button. Asking for 10 from a pool of 7 gives 7; at 0 the button is
  // disabled.
  const n = mode === 'random' ? Math.min(form.values.count ?? 1, pool.length) : selection.ids.length;

  // Tags and ticks belong to the bank's own questions, so both are dropped with it. A click on the
  // bank already shown returns early and keeps them.
  function chooseBank(id: string) {
    if (id === bankId) return;
    setChosenId(id);
    setTag(undefined);
    selection.clear();
  }

  const modes = (['browse', 'random'] as const).map(id => ({
    id,
    label: t(`exams.questions.bank_tab_${id}`),
  }));
  return (
    <FormDialog
      form={form}
      size="xl"
      title={t('exams.questions.bank_picker_title')}
      description={t('exams.questions.bank_picker_subtitle')}
      submitLabel={t(
        mode === 'random' ? 'exams.questions.bank_insert_random_n' : 'exams.questions.bank_insert_n',
        { n },
      )}
      submitDisabled={n === 0}
    >
      {!banks.data && <Pending operation={banks} />}
      {banks.data?.length === 0 && (
        <p className="py-8 text-center text-ink-2">{t('exams.questions.no_banks')}</p>
      )}
      {bankId && (
        <div className="grid min-h-96 grid-cols-[13rem_minmax(0,1fr)] items-start gap-4">
          <div className="grid grid-cols-1 gap-2">
            {banks.data?.map(({ id, name, nameAr }) => (
              <button
                key={id}
                type="button"
                className="choice h-auto min-h-10 justify-start py-2 ps-3 pe-8 text-start"
                aria-pressed={id === bankId}
                onClick={() => chooseBank(id)}
              >
                <bdi className="min-w-0 break-words">{inLanguage(language, name, nameAr)}</bdi>
              </button>
            ))}
          </div>
          <Tabs value={mode} onChange={setMode} tabs={modes}>
            <div className="form">
              {tags.length > 0 && (
                <FilterPills
                  options={[undefined, ...tags]}
                  value={tag}
                  onChange={setTag}
                  labelOf={name => (name ? <bdi>#{name}</bdi> : t('common.all'))}
                />
              )}
              {!questions.data && <Pending operation={questions} />}
              {questions.data && mode === 'browse' && (
                <BankQuestionRows questions={visible} isTaken={isTaken} selection={selection} />
              )}
              {questions.data && mode === 'random' && (
                <SampleFields
                  form={form}
                  pool={pool.length}
                  taken={matching(form.values).length - fresh.length}
                  unfinished={fresh.length - pool.length}
                />
              )}
            </div>
          </Tabs>
        </div>
      )}
    </FormDialog>
  );
}

/**
 * What to draw. A null `count` is treated as 1 wherever it is read, and an empty `kind` stands for
 * all kinds.
 */
type Sample = { count: number | null; kind: string };

/** Pasted formulas have direction marks, typed ones don't. */
const wordingOf = ({ questionText, questionTextAr, options, imagePath }: Question) =>
  withoutUnseen(JSON.stringify([questionText, questionTextAr, options, imagePath]));

interface SampleFieldsProps {
  form: FormState<Sample>;
  pool: number;
  taken: number;
  unfinished: number;
}

/**
 * Gets its three counts from the picker, which works them out from the same form values that these
 * inputs change.
 */
function SampleFields({ form, pool, taken, unfinished }: SampleFieldsProps) {
  const { t } = useLanguage();
  const take = form.values.count ?? 1;
  // The empty pool is tested first, as it would also count as too small. For 10 wanted questions,
  // a pool of 0 gives `none_match`, 7 gives `insufficient` and 12 gives `summary`.
  const summary = pool === 0 ? 'none_match' : take > pool ? 'insufficient' : 'summary';
  return (
    <>
      <FieldRow>
        <Field label={t('exams.questions.bank_random_count')}>
          <NumberInput {...form.bind('count')} held min={1} empty={1} />
        </Field>
        <Field label={t('exams.questions.bank_random_type')}>
          <Select
            {...form.bind('kind')}
            options={[{ value: '', label: t('exams.questions.bank_random_any_type') }, ...kindOptions(t)]}
          />
        </Field>
      </FieldRow>
      <p className="text-ink-2">{t(`exams.questions.bank_random_${summary}`, { take, pool, n: pool })}</p>
      {taken > 0 && <p className="text-ink-2">{t('exams.questions.bank_random_taken', { n: taken })}</p>}
      {unfinished > 0 && (
        <p className="text-ink-2">{t('exams.questions.bank_random_unfinished', { n: unfinished })}</p>
      )}
    </>
  );
}

/**
 * Draws without repeats, since `splice` takes each drawn id out of `left`, a copy that leaves
 * `pool` as it was. Once `left` is empty, `splice` returns an empty array, which `flat` drops:
 * taking 10 from 7 gives all 7 in random order.
 */
function drawIds(pool: BankQuestion[], take: number) {
  const left = pool.map(({ id }) => id);
  return Array.from({ length: take }, () => left.splice(Math.floor(Math.random() * left.length), 1)).flat();
}
