/*
 * Holds the exam types and small rules that the exam screens share: links, titles, whether an exam
 * is over, and rounding. The one longer path is examsApart, which groups exams that look alike,
 * names each group and puts the names back in the given order.
 */
import { now } from '../../../common/clock.ts';
import { fold } from '../../../common/search.ts';
import type { Exam } from '../../../db/schema/index.ts';
import { addresses } from '../../shell/data/addresses.ts';
import type { api } from '../../shell/data/api.ts';
import { namesById } from '../../shell/display/tell-apart.ts';
import type { Question } from '../questions/index.ts';

export type ListedExam = Awaited<ReturnType<typeof api.exams.list>>[number];
export type OpenExam = ListedExam & { questions: Question[]; papers: number };

export const examLink = ({ slug }: Pick<Exam, 'slug'>) => `${addresses.EXAM_PORTAL_URL}/${slug}`;

export const examTitle = ({ title, titleAr }: Pick<Exam, 'title' | 'titleAr'>) => title || titleAr || '';

export type NamedExam = ListedExam & { name: string };

/** Colleagues' exams can have the same title, subject and group name. Those are named with their teachers. */
export function examsApart(exams: ListedExam[]): NamedExam[] {
  // An empty field joins as an empty string, so the separators keep a title in one language from
  // matching the same text in the other.
  const alike = Map.groupBy(exams, ({ title, titleAr, subjectName, groupName }) =>
    fold([title, titleAr, subjectName, groupName].join('|')),
  );
  // Names are worked out within one group of lookalikes at a time.
  const names = Array.from(alike.values(), twins =>
    namesById(twins.map(exam => ({ id: exam.id, name: examTitle(exam), teacher: exam.teacherName }))),
  );
  const nameOf = new Map(names.flatMap(ofTwins => [...ofTwins]));
  return exams.map(exam => ({ ...exam, name: nameOf.get(exam.id) ?? '' }));
}

/** Can be true for a draft too: a copy has the dates of the original. */
export const hasClosed = ({ closeAt }: Pick<Exam, 'closeAt'>) => closeAt <= now();

/**
 * The status can still be published after closeAt, so the time is checked as well.
 */
export const isOver = (exam: Pick<Exam, 'status' | 'closeAt'>) =>
  exam.status === 'closed' || exam.status === 'archived' || hasClosed(exam);

export const round1 = (value: number) => Math.round(value * 10) / 10;

/**
 * The length is checked first because reduce without a start value throws on an empty array. [75,
 * 90, 80] gives 81.666…, so 81.7.
 */
export const mean = (values: number[]) =>
  values.length > 0 ? round1(values.reduce((sum, value) => sum + value) / values.length) : null;
