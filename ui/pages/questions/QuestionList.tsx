/*
 * Shows the questions of an exam or a bank as a sortable list, with buttons to add a blank
 * question or paste many. The parent owns the list; changes made here reach it through
 * `setQuestions`, and pasted questions through `onPaste`. A new question is stored first and then
 * shown, while a new order is shown first and then stored.
 */
import { ClipboardPaste, Plus } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { QuestionInput } from '../../../common/questions.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useAction } from '../../shell/data/operations.ts';
import { Button, isWriting, ReorderList } from '../../shell/kit/index.ts';
import { BulkPasteMcqDialog } from './BulkPasteMcqDialog.tsx';
import { QuestionSlot } from './QuestionSlot.tsx';
import { BLANK_QUESTION } from './question-draft.ts';
import { CALLS, type Question, type SetQuestions, type Source } from './sources.ts';

interface QuestionListProps {
  source: Source;
  parentId: string;
  questions: Question[];
  setQuestions: SetQuestions;
  /** How many students have handed the exam in. */
  papers?: number;
  /** Stores pasted questions, and shows them. */
  onPaste: (questions: QuestionInput[]) => Promise<unknown>;
  /** More buttons that add questions. */
  children?: ReactNode;
}

export function QuestionList({
  source,
  parentId,
  questions,
  setQuestions,
  papers = 0,
  onPaste,
  children,
}: QuestionListProps) {
  const { t, dir } = useLanguage();
  const [pasting, setPasting] = useState(false);
  // The question added last, if it may take the focus. Its slot draws the card at once instead of
  // a placeholder.
  const [addedId, setAddedId] = useState<string>();

  const add = useAction(() => CALLS[source].add(parentId, BLANK_QUESTION), {
    after(added) {
      setQuestions(list => [...list, added]);
      // Someone who went on typing elsewhere keeps the focus. Set together with the list, so that
      // the new slot already mounts with `isNew` and has a textarea to find.
      if (!isWriting()) setAddedId(added.id);
    },
  });
  // Runs once the new slot is in the page. Before the first addition the selector matches nothing.
  useEffect(() => {
    const slot = document.querySelector(`[data-q-id="${addedId}"]`);
    slot?.scrollIntoView({ behavior: 'smooth', block: 'center' });
    // Picks the question text in the direction of the interface language. An ordinary focus would
    // jump there and cut the smooth scrolling short.
    slot?.querySelector<HTMLElement>(`textarea[dir=${dir}]`)?.focus({ preventScroll: true });
  }, [addedId, dir]);

  // Sorts the current list and not the given one, so that edits saved meanwhile remain. For the
  // order c, a, b the places are 0, 1, 2; a question added since gets 3 and stays at the end.
  const showOrder = (order: Question[]) => {
    const places = new Map(order.map(({ id }, place) => [id, place]));
    const placeOf = ({ id }: Question) => places.get(id) ?? order.length;
    setQuestions(list => list.toSorted((a, b) => placeOf(a) - placeOf(b)));
  };
  /** Reorders are sent one after the other: with the arrow keys they come faster than the database answers. */
  const lastReorder = useRef<Promise<unknown>>(Promise.resolve());
  const reorder = useAction(async (order: Question[]) => {
    showOrder(order);
    const send = () =>
      CALLS[source].reorder(
        parentId,
        order.map(({ id }) => id),
      );
    // `send` stands for both outcomes, so that a failed reorder doesn't hold up the next.
    lastReorder.current = lastReorder.current.then(send, send);
    await lastReorder.current.catch(error => {
      // Back to the order drawn when this move was made. The error is thrown on, so that the
      // action still counts as failed.
      showOrder(questions);
      throw error;
    });
  });

  return (
    <div className="space-y-4">
      <ReorderList items={questions} onReorder={reorder}>
        {(question, i) => (
          <QuestionSlot
            source={source}
            parentId={parentId}
            position={i + 1}
            question={question}
            setQuestions={setQuestions}
            papers={papers}
            isNew={question.id === addedId}
          />
        )}
      </ReorderList>
      <div className="flex flex-wrap justify-center gap-2">
        <Button variant="primary" icon={Plus} busy={add.busy} onClick={() => add()}>
          {t(source === 'exam' ? 'exams.questions.add' : 'question_banks.add_question')}
        </Button>
        {children}
        <Button icon={ClipboardPaste} onClick={() => setPasting(true)}>
          {t('question_banks.bulk_paste_btn')}
        </Button>
      </div>
      {pasting && <BulkPasteMcqDialog onInsert={onPaste} onClose={() => setPasting(false)} />}
    </div>
  );
}
