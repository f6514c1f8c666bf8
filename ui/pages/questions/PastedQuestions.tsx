import { Check } from 'lucide-react';
import { memo } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { cx, Ltr, StatusBadge } from '../../shell/kit/index.ts';
import type { PastedQuestion } from './bulk-mcq.ts';
import { MathText } from './MathText.tsx';

interface PastedQuestionsProps {
  questions: PastedQuestion[];
  /** Those of which the sheet marks no answer. */
  unmarked: Set<PastedQuestion>;
}

/** As they will be stored: no rule reads every sheet, and what was read wrongly is seen here first. */
export const PastedQuestions = memo(({ questions, unmarked }: PastedQuestionsProps) => {
  const { t } = useLanguage();
  return (
    <ol className="grid grid-cols-1 gap-2">
      {questions.map((question, i) => {
        const { questionText, questionTextAr, options, correctAnswer, marks } = question;
        const isMarked = !unmarked.has(question);
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: they stand in the order of the text
          <li key={i} className="flex gap-3 rounded-md border border-line px-3 py-2">
            <span className="num text-ink-3">{i + 1}</span>
            <div className="grid min-w-0 flex-1 gap-1">
              {[questionText, questionTextAr].map(
                text =>
                  text && (
                    <MathText key={text} text={text} className="block whitespace-pre-wrap font-medium" />
                  ),
              )}
              <ul className="flex flex-wrap gap-x-5 gap-y-1">
                {options.map(({ key, text, textAr }) => {
                  const isRight = isMarked && key === correctAnswer;
                  return (
                    <li
                      key={key}
                      aria-current={isRight || undefined}
                      className={cx(
                        'flex items-baseline gap-1',
                        isRight ? 'font-medium text-success-ink' : 'text-ink-2',
                      )}
                    >
                      {isRight && <Check role="img" aria-label={t('exams.questions.correct_answer')} />}
                      <Ltr>{key.toUpperCase()}</Ltr>
                      <MathText text={[...new Set([text, textAr])].filter(Boolean).join(' · ')} />
                    </li>
                  );
                })}
              </ul>
            </div>
            <span className="flex flex-none flex-col items-end gap-1 text-ink-3 text-sm">
              {t('exams.questions.marks_short', { n: marks })}
              {!isMarked && <StatusBadge variant="warning">{t('question_banks.bulk.unmarked')}</StatusBadge>}
            </span>
          </li>
        );
      })}
    </ol>
  );
});
