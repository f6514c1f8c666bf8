/*
 * Lists a bank's questions as rows to tick, with a count of the ticked ones and a link that
 * selects all those the exam doesn't have yet. It keeps no state: the questions arrive already
 * filtered, and the ticks live in the caller's `selection`.
 */
import type { BankQuestion } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { inLanguage } from '../../shell/display/bilingual.ts';
import { Button, Checkbox, Ltr, StatusBadge, type useSelection } from '../../shell/kit/index.ts';
import { kindName, MathText, QuestionImage } from '../questions/index.ts';

interface BankQuestionRowsProps {
  questions: BankQuestion[];
  /** Whether the exam has it already. "Select all" leaves those out, but they can be ticked one by one. */
  isTaken: (question: BankQuestion) => boolean;
  /**
   * Owned by the caller, which reads the ids from it on submitting and clears it when the bank
   * changes.
   */
  selection: ReturnType<typeof useSelection>;
}

/**
 * Each row is a label around its checkbox, so a click on the text ticks it too. Tags are made
 * unique before they are shown, as they serve as React keys.
 */
export function BankQuestionRows({ questions, isTaken, selection }: BankQuestionRowsProps) {
  const { t, language } = useLanguage();
  // Taken only from the questions passed in, so "select all" covers what the current tag shows. If
  // the exam has all of these, the link is disabled.
  const fresh = questions.filter(question => !isTaken(question));
  return (
    <div className="grid grid-cols-1 gap-2">
      <div className="flex items-center justify-between text-ink-2 text-sm">
        <Ltr>{`${selection.ids.length} / ${questions.length}`}</Ltr>
        <Button
          variant="link"
          size="sm"
          disabled={fresh.length === 0}
          onClick={() => selection.selectOnly(fresh.map(({ id }) => id))}
        >
          {t('exams.questions.select_all')}
        </Button>
      </div>
      {questions.length === 0 && (
        <p className="py-8 text-center text-ink-2">{t('exams.questions.bank_empty')}</p>
      )}
      {questions.map(question => (
        // biome-ignore lint/a11y/noLabelWithoutControl: the control is inside
        <label
          key={question.id}
          className="flex cursor-pointer items-center gap-3 rounded-md border border-line px-3 py-2 hover:bg-hover"
        >
          <Checkbox {...selection.boxOf([question.id])} />
          <QuestionImage path={question.imagePath} small />
          <span className="min-w-0">
            <span className="line-clamp-2">
              <MathText text={inLanguage(language, question.questionText, question.questionTextAr) || '—'} />
            </span>
            <span className="flex flex-wrap gap-x-2 text-ink-3 text-xs">
              {kindName(question.questionType, t)} · {question.marks} {t('exams.questions.marks_short')}
              {[...new Set(question.tags)].map(tag => (
                <bdi key={tag}>#{tag}</bdi>
              ))}
            </span>
          </span>
          {isTaken(question) && (
            <StatusBadge className="ms-auto flex-none">{t('exams.questions.bank_taken')}</StatusBadge>
          )}
        </label>
      ))}
    </div>
  );
}
