/*
 * Lists what was read from a pasted sheet, block by block in the order of the text. A block with a
 * question is drawn with its texts, options and marks; one without shows its source and a badge.
 * The component is memoized on `blocks`, so a parent that redraws with the same array costs
 * nothing here.
 */
import { Check } from 'lucide-react';
import { memo } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { cx, Ltr, StatusBadge } from '../../shell/kit/index.ts';
import { MathText } from './MathText.tsx';
import type { SheetBlock } from './sheet.ts';

/** Previews the questions as they will be stored, with the skipped text between them. */
export const PastedQuestions = memo(({ blocks }: { blocks: SheetBlock[] }) => {
  const { t } = useLanguage();
  // Counts questions, not blocks: a question, a skipped text and another question are numbered 1,
  // none and 2. It starts again at 0 on every render, and relies on `map` going through the blocks
  // in order.
  let count = 0;
  return (
    <ol className="grid grid-cols-1 gap-2">
      {blocks.map(({ source, question, isMarked }, i) => {
        // Must come before the question is taken apart below, since a skipped block has none.
        if (!question)
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: they stand in the order of the text
            <li key={i} className="flex gap-3 rounded-md border border-line border-dashed px-3 py-2">
              <bdi className="min-w-0 flex-1 whitespace-pre-wrap text-ink-2">{source}</bdi>
              <StatusBadge className="self-start">{t('question_banks.bulk.skipped')}</StatusBadge>
            </li>
          );
        const { questionText, questionTextAr, options, correctAnswer, marks } = question;
        count += 1;
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: they stand in the order of the text
          <li key={i} className="flex gap-3 rounded-md border border-line px-3 py-2">
            <span className="num text-ink-3">{count}</span>
            <div className="grid min-w-0 flex-1 gap-1">
              {[questionText, questionTextAr].map(
                text =>
                  text && (
                    <MathText key={text} text={text} className="block whitespace-pre-wrap font-medium" />
                  ),
              )}
              <ul className="flex flex-wrap gap-x-5 gap-y-1">
                {options.map(({ key, text, textAr }) => {
                  // `correctAnswer` alone is not enough: in an unmarked question no option is
                  // highlighted, whatever it holds, and the badge asks for attention instead.
                  const isRight = isMarked && key === correctAnswer;
                  // The set drops a repeated text and the filter an empty one. "4" in both
                  // languages is shown once as "4", while "Yes" and "Oui" become "Yes · Oui".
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
              {marks} {t('exams.questions.marks_short')}
              {!isMarked && <StatusBadge variant="warning">{t('question_banks.bulk.unmarked')}</StatusBadge>}
            </span>
          </li>
        );
      })}
    </ol>
  );
});
