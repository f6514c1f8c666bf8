/*
 * Draws the inputs for the answer to one question, in the form its type calls for. The values live
 * in the caller's draft: every input reads from `fields` and writes back through `set` or `bind`,
 * so nothing is stored or saved here. Multiple choice has its own grid, in which the arrow keys
 * move the focus between the letters. Fill-in answers are echoed as they were understood, and a
 * model answer gets a formula preview.
 */
import { Check } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import type { fieldsOver } from '../../shell/data/form.ts';
import { Button, Field, FieldRow, Input, Textarea } from '../../shell/kit/index.ts';
import { MathPreview } from './MathText.tsx';
import { pasteText } from './paste.ts';
import { acceptedAnswers, type QuestionDraft } from './question-draft.ts';
import type { Question } from './sources.ts';

/**
 * Derived from `fieldsOver`, so that a change to its result reaches these props without a second
 * declaration.
 */
type Fields = ReturnType<typeof fieldsOver<QuestionDraft>>;

/**
 * Gives a button in a group of alternatives its look and its pressed state together, so that what
 * is seen and what a screen reader says can't differ. `as const` keeps the variants as literal
 * types.
 */
const choice = (chosen: boolean) =>
  ({ variant: chosen ? 'primary' : 'outline', 'aria-pressed': chosen }) as const;

export function AnswerFields({ fields, question }: { fields: Fields; question: Question }) {
  const { t } = useLanguage();
  const { values, set, bind } = fields;
  // Goes by the type in the draft, not the one in `question`, so that picking another type swaps
  // the inputs at once, before anything is saved.
  switch (values.questionType) {
    case 'mcq':
      return <OptionRows fields={fields} />;
    case 'true_false':
      return (
        <div className="flex gap-2">
          <Button {...choice(values.trueFalse === 't')} onClick={() => set({ trueFalse: 't' })}>
            {t('exams.tf.true')}
          </Button>
          <Button {...choice(values.trueFalse === 'f')} onClick={() => set({ trueFalse: 'f' })}>
            {t('exams.tf.false')}
          </Button>
        </div>
      );
    case 'fill_blank': {
      // Worked out again on each redraw from the typed values, so that the hint follows the
      // typing. With no accepted answers there is no hint.
      const accepted = acceptedAnswers(values, question);
      return (
        <FieldRow>
          <Field label={t('exams.questions.correct_answer')}>
            <Input {...bind('fillAnswer')} dir="auto" />
          </Field>
          <Field
            label={t('exams.questions.acceptable_extras')}
            hint={accepted.length > 0 && <Accepted answers={accepted} />}
          >
            <Input {...bind('extras')} placeholder={t('exams.questions.acceptable_extras_hint')} />
          </Field>
        </FieldRow>
      );
    }
    case 'essay':
      return (
        <div>
          <Field label={t('exams.questions.model_answer')}>
            <Textarea
              {...bind('modelAnswer')}
              rows={3}
              placeholder={t('exams.questions.model_answer_placeholder')}
            />
          </Field>
          <MathPreview text={values.modelAnswer} />
        </div>
      );
  }
}

/** Also shows how the list was read: "4,5" is one number, "4, 5" are two. */
function Accepted({ answers }: { answers: string[] }) {
  const { t } = useLanguage();
  return (
    <span className="flex flex-wrap items-center gap-1">
      {t('exams.questions.accepted_as')}
      {answers.map(answer => (
        <bdi key={answer} className="rounded bg-hover px-2 text-ink">
          {answer}
        </bdi>
      ))}
    </span>
  );
}

/** Tab goes through the texts, then to the letters as a single stop. The arrow keys move between the letters. */
function OptionRows({ fields: { values, set } }: { fields: Fields }) {
  const { t } = useLanguage();
  const { options, selectedKey } = values;
  // The one letter that Tab can reach: the chosen one, or the first if none is chosen. With "c"
  // chosen out of a to d it is 2. With no match `findIndex` gives -1, which `Math.max` turns into
  // 0; without that, no letter could be reached by Tab.
  const stop = Math.max(
    0,
    options.findIndex(({ key }) => key === selectedKey),
  );
  // All texts come before all letters in the document, which gives the Tab order. The explicit
  // grid rows then put each letter beside its own text, so both loops must use the same `i + 1`.
  return (
    <div className="grid grid-cols-[auto_1fr] items-center gap-2">
      {options.map((option, i) => {
        const label = t('exams.questions.option_text', { key: option.key.toUpperCase() });
        return (
          <div key={option.key} className="col-start-2" style={{ gridRow: i + 1 }}>
            <Input
              value={option.text}
              onChange={text => set({ options: options.with(i, { ...option, text }) })}
              onPaste={pasteText}
              placeholder={label}
              aria-label={label}
              affix={option.key === selectedKey && <Check className="text-success-ink" />}
            />
          </div>
        );
      })}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only moves the focus between the letters */}
      <div className="contents" onKeyDown={moveFocus}>
        {options.map(({ key }, i) => (
          <Button
            key={key}
            {...choice(key === selectedKey)}
            className="btn-icon col-start-1"
            style={{ gridRow: i + 1 }}
            tabIndex={i === stop ? 0 : -1}
            title={t('exams.questions.mark_correct')}
            onClick={() => set({ selectedKey: key })}
          >
            {key.toUpperCase()}
          </Button>
        ))}
      </div>
    </div>
  );
}

/**
 * Moves the focus without choosing: the answer changes only when a letter is pressed. It relies on
 * the letters being direct siblings, so a wrapper around each button would break it.
 */
function moveFocus(event: KeyboardEvent<HTMLElement>) {
  const side = { ArrowDown: 'nextElementSibling', ArrowUp: 'previousElementSibling' } as const;
  // Other keys have no entry in `side`, so the lookup gives undefined and they keep their usual
  // effect.
  const next = (event.target as Element)[side[event.key as keyof typeof side]];
  // At the first or last letter there is no sibling. The focus stays there and doesn't wrap
  // around.
  if (!next) return;
  // Otherwise the arrow key would scroll the page as well.
  event.preventDefault();
  (next as HTMLElement).focus();
}
