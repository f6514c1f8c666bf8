/*
 * Turns a pasted sheet of multiple-choice questions into questions to insert, with a live preview.
 * The text is the form's only value; the questions, the counts and the preview are all derived
 * from it by `parseBulkMcq`. Submitting hands the parsed questions to `onInsert` and reports how
 * many there were.
 */
import { useDeferredValue, useMemo } from 'react';
import type { QuestionInput } from '../../../common/questions.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useForm } from '../../shell/data/form.ts';
import { refuse } from '../../shell/data/operations.ts';
import { Banner, FormDialog, Textarea } from '../../shell/kit/index.ts';
import { PastedQuestions } from './PastedQuestions.tsx';
import { pasteSheet } from './paste.ts';
import { parseBulkMcq } from './sheet.ts';

interface BulkPasteMcqDialogProps {
  /** Unless the text was changed, a retry passes the same question objects, so that none is added twice. */
  onInsert: (questions: QuestionInput[]) => Promise<unknown>;
  onClose: () => void;
}

export function BulkPasteMcqDialog({ onInsert, onClose }: BulkPasteMcqDialogProps) {
  const { t } = useLanguage();
  const form = useForm({
    initial: { text: '' },
    // Reads `n` and `questions`, which are declared further down. That works because it runs on
    // submitting, when the render that created it has finished.
    async save(): Promise<number> {
      if (n === 0) refuse('question_banks.bulk.nothing_parsed');
      await onInsert(questions);
      return n;
    },
    // `inserted` is what `save` returned, so the message counts the questions that were handed
    // over.
    done: inserted => ({ key: 'question_banks.bulk.inserted', params: { n: inserted } }),
    close: onClose,
  });
  const { text } = form.values;
  // The memo also keeps the promise made at `onInsert`: while the text is unchanged, a redraw
  // gives the same question objects. Parsing on every render would make new ones for a retry.
  const { blocks, questions, skipped, unmarked } = useMemo(() => parseBulkMcq(text), [text]);
  const n = questions.length;
  // The counts and the button use the current parse, and only the list may lag behind. This helps
  // only because `PastedQuestions` is memoized and skips the urgent redraw.
  const listed = useDeferredValue(blocks); // a long sheet must not slow down the typing

  return (
    <FormDialog
      form={form}
      size="lg"
      title={t('question_banks.bulk.title')}
      description={t('question_banks.bulk.description')}
      submitLabel={t('question_banks.bulk.insert_n', { n })}
      submitDisabled={n === 0}
    >
      <Textarea
        {...form.bind('text')}
        onPaste={pasteSheet}
        rows={14}
        autoFocus
        dir="ltr"
        className="code min-h-44 shrink-0 text-start [unicode-bidi:plaintext]"
        aria-label={t('question_banks.bulk.title')}
        placeholder={t('question_banks.bulk.placeholder')}
      />
      <div className="flex flex-wrap gap-x-4 text-ink-2 text-sm">
        <p role="status">{t('question_banks.bulk.preview', { n, skipped })}</p>
        <p>{t('question_banks.bulk.no_pictures')}</p>
      </div>
      {unmarked > 0 && (
        <Banner tone="warning">{t('question_banks.bulk.unmarked_warning', { n: unmarked })}</Banner>
      )}
      <PastedQuestions blocks={listed} />
    </FormDialog>
  );
}
