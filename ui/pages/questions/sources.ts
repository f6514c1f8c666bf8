import type { QuestionContent, QuestionInput, QuestionPatch } from '../../../common/questions.ts';
import { api } from '../../shell/data/api.ts';

export type Source = 'exam' | 'bank';

export type Question = QuestionContent & {
  id: string;
  imagePath: string | null;
  tags?: string[];
  sourceBankQuestionId?: string | null;
};

/** Changes the page's list. Must be the same function at every render, or each save redraws all cards. */
export type SetQuestions = (change: (questions: Question[]) => Question[]) => void;

interface Calls {
  add: (parentId: string, question: QuestionInput) => Promise<Question>;
  update: (id: string, patch: QuestionPatch, seen?: { papers: number }) => Promise<Question>;
  duplicate: (id: string) => Promise<Question>;
  remove: (id: string, seen: { papers: number }) => Promise<unknown>;
  reorder: (parentId: string, orderedIds: string[]) => Promise<unknown>;
}

export const CALLS: Record<Source, Calls> = {
  exam: {
    add: api.exams.addQuestion,
    update: api.exams.updateQuestion,
    duplicate: api.exams.duplicateQuestion,
    remove: api.exams.deleteQuestion,
    reorder: api.exams.reorderQuestions,
  },
  bank: {
    add: api.bankQuestions.create,
    update: (id, patch) => api.bankQuestions.update(id, patch),
    duplicate: api.bankQuestions.duplicate,
    remove: id => api.bankQuestions.delete(id),
    reorder: api.bankQuestions.reorder,
  },
};
