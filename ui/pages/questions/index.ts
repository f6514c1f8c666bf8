export { MathHint, MathText } from './MathText.tsx';
export { usePapers } from './papers.ts';
export { QuestionImage } from './QuestionImageField.tsx';
export { QuestionList } from './QuestionList.tsx';
export { kindName, kindOptions } from './question-draft.ts';
export type { Question, SetQuestions } from './sources.ts';
