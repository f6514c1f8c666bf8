import type { QuestionContent, QuestionInput, QuestionPatch } from '../../../common/questions.ts';
import { api } from '../../shell/data/api.ts';
import { useTellFailure } from '../../shell/data/operations.ts';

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
  list: (parentId: string) => Promise<Question[]>;
  add: (parentId: string, question: QuestionInput) => Promise<Question>;
  update: (id: string, patch: QuestionPatch, seen?: { papers: number }) => Promise<Question>;
  duplicate: (id: string) => Promise<Question>;
  remove: (id: string, seen: { papers: number }) => Promise<unknown>;
  reorder: (parentId: string, orderedIds: string[]) => Promise<unknown>;
}

export const CALLS: Record<Source, Calls> = {
  exam: {
    list: async examId => (await api.exams.get(examId))?.questions ?? [],
    add: api.exams.addQuestion,
    update: api.exams.updateQuestion,
    duplicate: api.exams.duplicateQuestion,
    remove: api.exams.deleteQuestion,
    reorder: api.exams.reorderQuestions,
  },
  bank: {
    list: api.bankQuestions.list,
    add: api.bankQuestions.create,
    update: (id, patch) => api.bankQuestions.update(id, patch),
    duplicate: api.bankQuestions.duplicate,
    remove: id => api.bankQuestions.delete(id),
    reorder: api.bankQuestions.reorder,
  },
};

/** Reloads which questions there are, and their order. Those on the screen keep their texts, which may be newer. */
export function useQuestionsRefresh(source: Source, parentId: string, setQuestions: SetQuestions) {
  const tellFailure = useTellFailure({});
  return async () => {
    try {
      const stored = await CALLS[source].list(parentId);
      setQuestions(shown => stored.map(question => shown.find(({ id }) => id === question.id) ?? question));
    } catch (failure) {
      tellFailure(failure);
    }
  };
}
