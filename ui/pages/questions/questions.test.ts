import { expect, test } from 'vitest';
import { isAnswerCorrect, VALID_QUESTION_TYPES } from '../../../common/questions.ts';
import { toChanges } from '../../../host/lib/questions/content.ts';
import { createRandom } from '../../../local/sample/random.ts';
import { withShown } from '../../shell/data/changes.ts';
import { Draft } from '../../shell/data/draft.ts';
import { splitMathText } from './math-text.ts';
import {
  acceptedAnswers,
  type QuestionDraft,
  toDraft,
  toFields,
  toPatch,
  toQuestionPatch,
} from './question-draft.ts';
import type { Question } from './sources.ts';

test.each([
  ['costs 5$', ['costs 5', '$']],
  ['a $x$ b $$y\nz$$', ['a ', '<x>', ' b ', '[y\nz]']],
  ['a $$ b', ['a ', '<>', ' b']],
])('the formulas of %j', (text, expected) => {
  const pieces = splitMathText(text).map(({ whole, tex, display }) =>
    tex === undefined ? whole : display ? `[${tex}]` : `<${tex}>`,
  );
  expect(pieces).toEqual(expected);
});

const stored = {
  id: '1',
  imagePath: null,
  questionText: 'Q',
  questionTextAr: null,
  acceptableAnswers: null,
  explanation: null,
};

test('a card keeps Arabic options, and has a row for each letter from a to d', () => {
  const options = [
    { key: 'c', text: '', textAr: 'نعم' },
    { key: 'e', text: 'No', textAr: 'لا' },
  ];
  const draft = toDraft({ ...stored, questionType: 'mcq', options, correctAnswer: 'c', marks: 1 });
  expect(draft.options.map(({ key, text }) => key + text)).toEqual(['a', 'b', 'cنعم', 'd', 'eNo']);
  expect(toPatch(draft).options).toEqual([{ key: 'c', text: 'نعم', textAr: 'نعم' }, options[1]]);
});

test('further answers are parted by the comma of either keyboard', () => {
  const draft = toDraft({
    ...stored,
    questionType: 'fill_blank',
    options: null,
    correctAnswer: 'x',
    marks: 1,
  });
  const answers = (extras: string) => toPatch({ ...draft, extras }).acceptableAnswers;
  expect(answers(' كولوم، الكولوم,, C ')).toEqual(['كولوم', 'الكولوم', 'C']);
  expect(answers('2.5, ٢,٥،1،5')).toEqual(['2.5', '٢,٥،1،5']);
});

test.each([
  ['25', '٢٥', '٧٥'],
  ['٢.٥ سم', '2.5 سم', '25 سم'],
  ['2.5%', '٢٫٥٪', '2.5'],
  ["doesn't", 'doesn’t', 'does'],
  ['منصوبًا', 'منصوبا', 'منصوب'],
  ['منصوباً', 'منصوبًا', 'منصوبٌ'],
  ['المـدرسةُ', 'المدرسة', 'المدرسه'],
  ['école', 'École', 'ecole'],
  ['H₂O', 'H2O', 'HO'],
])('when %j is typed as the answer, %j counts too, but not %j', (fillAnswer, right, wrong) => {
  const question: Question = {
    ...stored,
    questionType: 'fill_blank',
    options: [],
    correctAnswer: '',
    marks: 1,
  };
  const draft = { ...toDraft(question), fillAnswer, extras: '25' };
  const saved = { ...question, ...toQuestionPatch({ correctAnswer: fillAnswer }, draft) };
  expect([fillAnswer, right, wrong].map(answer => isAnswerCorrect(saved, answer))).toEqual([
    true,
    true,
    false,
  ]);
  expect(toDraft(saved)).toEqual(draft);
  expect(acceptedAnswers(draft, question)).toEqual(acceptedAnswers(draft, saved));
  const older = { ...saved, acceptableAnswers: ['25'] };
  expect(acceptedAnswers(toDraft(older), older)).toEqual(['25'].filter(answer => answer !== fillAnswer));
});

test('typed, saved and set to another kind in any order, a question has the answer of its kind and the card keeps the others', async () => {
  for (let seed = 1; seed <= 500; seed++) {
    const { int, pick } = createRandom(`${seed}`);
    const blank = { ...stored, questionType: 'mcq', options: [], correctAnswer: 'a', marks: 1 } as const;
    let question: Question = { ...blank, options: [], tags: [] };
    const draft = new Draft(toDraft(question));
    const { questionText: _, ...typed } = draft.values;
    const steps: string[] = [];
    let answer: (() => Promise<unknown>) | undefined;

    const type = (changes: Partial<QuestionDraft>) => {
      Object.assign(typed, changes);
      draft.change(changes);
    };
    const retype = (text: string) => {
      const place = int(0, 3);
      const rows = draft.values.options;
      type({ options: rows.map((row, i) => (i === place ? { ...row, text } : row)) });
    };
    const save = () => {
      if (answer || !draft.isChanged) return;
      const { promise, resolve } = Promise.withResolvers<void>();
      const send = (
        _record: object,
        changes: Partial<ReturnType<typeof toFields>>,
        values: QuestionDraft,
      ) => {
        question = { ...question, ...toChanges(question, toQuestionPatch(changes, values)) };
        return promise;
      };
      const done = draft.store(send, { record: toFields });
      answer = () => {
        answer = undefined;
        resolve();
        return done;
      };
    };
    const follow = () =>
      draft.isChanged || draft.follow(withShown(toDraft(question), draft.values, toFields));
    const acts = {
      option: () => retype(pick(['x', 'y ', ''])),
      key: () => type({ selectedKey: pick([...'abcd']) }),
      trueFalse: () => type({ trueFalse: pick(['t', 'f']) }),
      fillAnswer: () => type({ fillAnswer: pick(['x ', '25']), extras: pick(['', 'x, ٢٥', '٢٥']) }),
      modelAnswer: () => type({ modelAnswer: pick(['x', ' y']) }),
      kind: () => type({ questionType: pick(VALID_QUESTION_TYPES) }),
      save,
      answer: () => answer?.(),
      colleague: () => Object.assign(question, { questionText: pick([...'QRS']) }),
    };
    for (let step = 0; step < 25; step++) {
      const act = pick(Object.keys(acts) as (keyof typeof acts)[]);
      steps.push(act);
      await acts[act]();
      follow();
      expect(draft.values, `${seed}: ${steps.join(' ')}`).toMatchObject(typed);
    }
    while (answer || draft.isChanged) {
      save();
      await answer?.();
    }
    follow();
    expect(toPatch(toDraft(question)), `${seed}: ${steps.join(' ')}`).toEqual(toPatch(draft.values));
  }
});
