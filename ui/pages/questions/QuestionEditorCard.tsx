/*
 * Edits one question of an exam or a bank and saves it as it is typed. `useQuestionCard` holds the
 * draft and the actions, which the card and its header share. A save turns the changed fields into
 * a patch, sends it, and puts the answer into the parent's list through `setQuestions`. A change
 * that affects marking takes a separate path, which can put it off or take it back. The image has
 * its own upload and only reports its new path here.
 */
import { Check, Copy, Trash2, TriangleAlert } from 'lucide-react';
import { memo } from 'react';
import { isMarkedOtherwise } from '../../../common/papers.ts';
import { findGap } from '../../../common/questions.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useAutoSave } from '../../shell/data/auto-save.ts';
import { useDelete } from '../../shell/data/delete.ts';
import { useAction } from '../../shell/data/operations.ts';
import {
  Button,
  Card,
  Field,
  FieldRow,
  IconButton,
  Input,
  isWriting,
  Ltr,
  NumberInput,
  ReorderHandle,
  Select,
  StatusBadge,
  Textarea,
} from '../../shell/kit/index.ts';
import { AnswerFields } from './AnswerFields.tsx';
import { MathPreview } from './MathText.tsx';
import { usePapers } from './papers.ts';
import { pasteText } from './paste.ts';
import { QuestionImageField } from './QuestionImageField.tsx';
import { kindOptions, toDraft, toFields, toMarking, toPatch, toQuestionPatch } from './question-draft.ts';
import { CALLS, type Question, type SetQuestions, type Source } from './sources.ts';
import './questions.css';

/**
 * The pause in typing after which the draft is saved.
 */
const AUTO_SAVE_DELAY_MS = 350;

/**
 * Field name, end of the label's translation key, and writing direction. `QuestionList` finds the
 * textarea to focus in a new question by this direction, so each must occur once.
 */
const TEXTS = [
  ['questionText', 'text', 'ltr'],
  ['questionTextAr', 'text_ar', 'rtl'],
] as const;

export interface CardProps {
  source: Source;
  parentId: string;
  /**
   * Counted from 1, as shown in the header.
   */
  position: number;
  question: Question;
  /**
   * Called with a function of the current list, so that cards whose saves end at about the same
   * time don't undo each other's changes.
   */
  setQuestions: SetQuestions;
  /** How many students have handed the exam in. */
  papers: number;
}

/** Saves automatically. Typing redraws only this card. */
export const QuestionEditorCard = memo((props: CardProps) => {
  const { source, question } = props;
  const { t } = useLanguage();
  const card = useQuestionCard(props);
  const { values, bind, controls } = card.draft;

  // In React, blur events bubble, so this one handler covers leaving any control in the card.
  return (
    <Card className="question-card" onBlur={card.draft.sendSoon}>
      <CardHeader {...props} card={card} />
      <QuestionImageField
        ref={controls.add}
        source={source}
        questionId={question.id}
        imagePath={question.imagePath}
        onChange={card.showImage}
      />
      <FieldRow>
        {TEXTS.map(([name, label, dir]) => (
          <div key={name} className="min-w-0">
            <Field label={t(`exams.questions.${label}`)}>
              <Textarea {...bind(name)} onPaste={pasteText} rows={2} dir={dir} className="text-start" />
            </Field>
            <MathPreview text={values[name]} dir={dir} />
          </div>
        ))}
      </FieldRow>
      <AnswerFields fields={card.draft} question={question} />
      {source === 'bank' && (
        <Field label={t('question_banks.q.tags')}>
          <Input {...bind('tags')} placeholder={t('question_banks.q.tags_placeholder')} />
        </Field>
      )}
    </Card>
  );
});

function CardHeader({ position, question, card }: CardProps & { card: ReturnType<typeof useQuestionCard> }) {
  const { t } = useLanguage();
  const { draft, duplicate, remove } = card;
  const { values, bind } = draft;
  // Taken from the typed values, so the badge goes as soon as the gap is filled. A missing
  // true/false answer gets no badge.
  const gap = findGap(toPatch(values));
  return (
    <header className="flex flex-wrap items-center gap-2">
      <ReorderHandle />
      <b className="min-w-7 font-semibold">
        <Ltr>#{position}</Ltr>
      </b>
      <Select
        {...bind('questionType')}
        options={kindOptions(t)}
        className="w-48"
        aria-label={t('exams.questions.type')}
      />
      <span className="flex-1" />
      {gap && gap !== 'true_false_answer' && (
        <span title={t(`exams.questions.incomplete.${gap}`)}>
          <StatusBadge variant="warning" icon={TriangleAlert}>
            {t('exams.questions.incomplete.badge')}
          </StatusBadge>
        </span>
      )}
      <Field label={t('exams.questions.marks')}>
        <NumberInput {...bind('marks')} held min={1} max={10_000} empty={1} size="sm" className="w-16" />
      </Field>
      <Button
        size="sm"
        variant={draft.isChanged ? 'primary' : 'outline'}
        className="min-w-28"
        disabled={!draft.isChanged}
        busy={draft.saving}
        onClick={draft.send}
      >
        {draft.savedAt && !draft.isChanged && <Check key={draft.savedAt} className="just-saved" />}
        {t(draft.saving ? 'common.saving' : 'common.save')}
      </Button>
      <IconButton
        icon={Copy}
        label={t('common.duplicate')}
        size="sm"
        busy={duplicate.busy}
        onClick={() => duplicate()}
      />
      <IconButton
        icon={Trash2}
        label={t('common.delete')}
        size="sm"
        variant="danger-quiet"
        onClick={() => remove(question)}
      />
    </header>
  );
}

function useQuestionCard({ source, parentId, question, setQuestions, papers: known }: CardProps) {
  const { t } = useLanguage();
  const { id } = question;
  const calls = CALLS[source];
  const papers = usePapers(known, t('exams.papers.copies'));
  // Replaces only this row's object. The other rows keep theirs, which lets their memoized cards
  // skip the redraw.
  const show = (changes: Partial<Question>) =>
    setQuestions(list => list.map(row => (row.id === id ? { ...row, ...changes } : row)));

  const draft = useAutoSave({
    id,
    parentId,
    stored: toDraft(question),
    delayMs: AUTO_SAVE_DELAY_MS,
    record: toFields,
    async save(changes, values) {
      const patch = toQuestionPatch(changes, values);
      // `seen` is passed only on the path through `papers.change`; a plain save leaves it out.
      const send = (seen?: { papers: number }) => calls.update(id, patch, seen);
      // Compares the question as last stored with the same question after the patch. Only a
      // difference in marking needs `changeMarking`.
      const saved = isMarkedOtherwise(question, { ...question, ...patch })
        ? await changeMarking(send)
        : await send();
      // The change was put off or not carried out, so the list must stay as it is.
      if (!saved) return false;
      // The image is saved separately, and may have changed since.
      const { imagePath, ...shown } = saved;
      show(shown);
    },
  });

  // Returns the saved question, or something falsy if nothing was saved.
  async function changeMarking(send: (seen: { papers: number }) => Promise<Question>) {
    // The confirmation waits until nobody is typing, or it would catch the next keystrokes.
    const isInCard = document.activeElement?.closest(`[data-q-id="${id}"]`);
    // Only matters once papers are in. The draft is left alone here, so the typed change isn't
    // lost, unlike after a refusal below.
    if (known > 0 && isInCard && isWriting()) return false;
    const saved = await papers.change(send);
    // Takes back the marking fields only, so that other texts typed in the card remain.
    if (!saved) draft.set(toMarking(question));
    return saved;
  }

  // The draft goes first, as the copy is requested by id and would otherwise lack what was just
  // typed. If it can't be stored, no copy is requested.
  const duplicate = useAction(async () => (await draft.send()) && calls.duplicate(id), {
    done: 'common.duplicated',
    // Puts the copy right after its original: found at 2, it goes to 3. If the original has left
    // the list, -1 + 1 is 0, and `||` turns that into the end of the list instead of its start.
    after: copy =>
      setQuestions(list => list.toSpliced(list.findIndex(row => row.id === id) + 1 || list.length, 0, copy)),
  });

  const remove = useDelete({
    remove: (row: Question) => calls.remove(row.id, papers.seen),
    question: ({ questionText, questionTextAr }) => {
      const asked = questionText || questionTextAr;
      if (source !== 'exam') return { title: t('question_banks.q.delete_confirm'), body: asked };
      // With no papers handed in, the second entry is false and is filtered out below.
      const lost = [t('exams.questions.delete_body'), known > 0 && t('exams.papers.deletion', { n: known })];
      return {
        title: t('exams.questions.delete_title'),
        body: [asked, lost.filter(Boolean).join(' ')].map(text => text && <p key={text}>{text}</p>),
      };
    },
    done: source === 'exam' ? 'exams.toast.question_deleted' : undefined,
    // The draft is dropped before the row, so that no unsaved text is left for a question that is
    // gone.
    after() {
      draft.discard();
      setQuestions(list => list.filter(row => row.id !== id));
    },
  });

  // Changes the list only, since the image field has already stored the image.
  return { draft, duplicate, remove, showImage: (imagePath: string | null) => show({ imagePath }) };
}
