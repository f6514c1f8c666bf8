import { useEffect, useEffectEvent, useMemo } from 'react';
import { sumOfMarks } from '../../../common/questions.ts';
import type { ExamPatch } from '../../../host/handlers/exams.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useDrafts } from '../../shell/data/drafts.tsx';
import { type FormState, useForm } from '../../shell/data/form.ts';
import {
  Button,
  Card,
  Field,
  FieldRow,
  Form,
  NumberInput,
  SwitchRow,
  Textarea,
} from '../../shell/kit/index.ts';
import { usePapers } from '../questions/index.ts';
import { ExamFields, examRules, toExamInput, toLocalMinute } from './ExamFields.tsx';
import type { OpenExam } from './exam.ts';

const SWITCHES = [
  ['shuffleQuestions', 'shuffle_questions', 'shared_text_caution'],
  ['shuffleOptions', 'shuffle_options', 'shuffle_options_caution'],
  ['showScoreImmediately', 'show_score_immediately'],
  ['showCorrectAnswersAfterClose', 'show_correct_after_close'],
  ['freeNavigation', 'free_navigation', 'shared_text_caution'],
] as const;

const toValues = (exam: OpenExam) =>
  ({
    title: exam.title ?? '',
    titleAr: exam.titleAr ?? '',
    description: exam.description ?? '',
    examType: exam.examType,
    durationMinutes: exam.durationMinutes as number | null,
    subjectId: exam.subjectId ?? '',
    groupId: exam.groupId ?? '',
    openAt: toLocalMinute(exam.openAt),
    closeAt: toLocalMinute(exam.closeAt),
    /** Undefined unless it was typed: saving a total changes the marks of every question. */
    totalMarks: undefined as number | null | undefined,
    passingMarks: exam.passingMarks,
    shuffleQuestions: exam.shuffleQuestions,
    shuffleOptions: exam.shuffleOptions,
    showScoreImmediately: exam.showScoreImmediately,
    showCorrectAnswersAfterClose: exam.showCorrectAnswersAfterClose,
    freeNavigation: exam.navigationMode === 'free',
  }) satisfies Partial<Record<keyof ExamPatch | 'freeNavigation', unknown>>;

interface ExamSettingsOptions {
  isShown: boolean;
  show: () => void;
  after: () => unknown;
}

/** Called by the page, not by the tab: changes survive a visit to another tab, and are saved before publishing. */
export function useExamSettings(exam: OpenExam, { isShown, show, after }: ExamSettingsOptions) {
  const drafts = useDrafts();
  const papers = usePapers(exam.papers);
  const n = exam.questions.length;
  const form = useForm({
    initial: useMemo(() => toValues(exam), [exam]),
    follows: true,
    rules: values => examRules(values, exam),
    // Marks are whole numbers: with a lower total, the first questions would be worth nothing.
    fieldRules: ({ totalMarks }) => ({
      totalMarks: (totalMarks ?? n) < n && { key: 'exams.validation.total_too_small', params: { n } },
    }),
    record: ({ freeNavigation, ...values }) => ({
      ...toExamInput(values),
      description: values.description.trim(),
      navigationMode: freeNavigation ? ('free' as const) : ('locked' as const),
    }),
    together: [['subjectId', 'groupId']],
    async save(_, changes) {
      if (!(await drafts.send(exam.id))) return false;
      return changes.totalMarks == null
        ? api.exams.update(exam.id, changes)
        : papers.change(seen => api.exams.update(exam.id, changes, seen));
    },
    done: 'exams.toast.saved',
    show,
    after,
  });

  // Forgets an unsaved total when the tab is left: publishing would save it over the questions' marks.
  const forgetTotal = useEffectEvent(() => form.set({ totalMarks: undefined }));
  useEffect(() => {
    if (!isShown && !form.busy) forgetTotal();
  }, [isShown, form.busy]);
  return form;
}

interface ExamSettingsTabProps {
  exam: OpenExam;
  form: FormState<ReturnType<typeof toValues>>;
}

export function ExamSettingsTab({ exam, form }: ExamSettingsTabProps) {
  const { t } = useLanguage();
  const isEmpty = exam.questions.length === 0;
  const typedTotal = form.values.totalMarks;
  return (
    <Card>
      <Form className="grid gap-x-8 gap-y-4 xl:grid-cols-[3fr_2fr]" onSubmit={form.submit}>
        <div className="form max-lg:[&_.form-row]:grid-cols-1">
          <ExamFields form={form} exam={exam} />
          <FieldRow>
            <Field
              label={t('exams.form.total_marks')}
              hint={t(`exams.form.total_marks_${isEmpty ? 'waits' : 'hint'}`)}
              error={form.errors.totalMarks}
            >
              <NumberInput
                {...form.bind('totalMarks')}
                value={typedTotal === undefined ? sumOfMarks(exam.questions) : typedTotal}
                min={0}
                disabled={isEmpty}
              />
            </Field>
            <Field label={t('exams.form.passing_marks')}>
              <NumberInput
                {...form.bind('passingMarks')}
                min={0}
                placeholder={t('exams.form.passing_marks_placeholder')}
              />
            </Field>
          </FieldRow>
        </div>
        <div className="form content-start">
          <Field label={t('exams.form.description')}>
            <Textarea {...form.bind('description')} rows={3} />
          </Field>
          {SWITCHES.map(([name, text, ...cautions]) => (
            <SwitchRow
              key={name}
              {...form.bindChecked(name)}
              label={t(`exams.form.${text}`)}
              hint={[`${text}_hint` as const, ...cautions].map(line => (
                <span key={line} className="block">
                  {t(`exams.form.${line}`)}
                </span>
              ))}
            />
          ))}
        </div>
        <Button type="submit" variant="primary" className="col-span-full justify-self-end" busy={form.busy}>
          {t(form.busy ? 'common.saving' : 'common.save')}
        </Button>
      </Form>
    </Card>
  );
}
