/*
 * Turns the state of exams and their attempts into badges, grades and scores. The rule for when a
 * paper counts sits here in isFullyMarked. tierOf asks it before looking up a grade, so a paper
 * that still needs marking gets no tier, and AttemptGrade then draws nothing.
 */
import { isHandedIn } from '../../../common/papers.ts';
import type { Exam, ExamAttempt } from '../../../db/schema/index.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { Ltr, StatusBadge } from '../../shell/kit/index.ts';
import { GradeBadge, type GradeTier, gradeForScore } from '../grade-ladder/index.ts';

const EXAM_TONES = { draft: 'neutral', published: 'mint', closed: 'peach', archived: 'neutral' } as const;
const ATTEMPT_TONES = {
  submitted: 'success',
  expired: 'peach',
  in_progress: 'sky',
  abandoned: 'neutral',
} as const;

/**
 * An archived exam has the same neutral tone as a draft, so a darker background tells the two
 * apart.
 */
export function ExamStatusBadge({ status }: Pick<Exam, 'status'>) {
  const { t } = useLanguage();
  return (
    <StatusBadge
      variant={EXAM_TONES[status]}
      className={status === 'archived' ? 'bg-line-strong' : undefined}
    >
      {t(`exams.status.${status}`)}
    </StatusBadge>
  );
}

/**
 * Both badges can show at once: a submitted paper with unmarked essays is handed in and still
 * needs review.
 */
export function AttemptStatusBadge({ status, needsManualGrading }: Outcome) {
  const { t } = useLanguage();
  return (
    <>
      <StatusBadge variant={ATTEMPT_TONES[status]}>{t(`exams.attempt_status.${status}`)}</StatusBadge>{' '}
      {needsManualGrading && <NeedsReviewBadge />}
    </>
  );
}

export function NeedsReviewBadge() {
  const { t } = useLanguage();
  return <StatusBadge variant="warning">{t('exams.results.needs_review')}</StatusBadge>;
}

type Outcome = Pick<ExamAttempt, 'status' | 'score' | 'totalMarks' | 'needsManualGrading'>;

/** Only these papers count for grades and averages: the score of one with unmarked essays is still too low. */
export const isFullyMarked = (attempt: Outcome) => isHandedIn(attempt) && !attempt.needsManualGrading;

/**
 * Undefined has two causes: the paper isn't fully marked, or gradeForScore finds no grade for its
 * score.
 */
export const tierOf = (attempt: Outcome, ladder: readonly GradeTier[]) =>
  isFullyMarked(attempt) ? gradeForScore(attempt.score, attempt.totalMarks, ladder)?.tier : undefined;

export function AttemptGrade({ attempt, ladder }: { attempt: Outcome; ladder: readonly GradeTier[] }) {
  const tier = tierOf(attempt, ladder);
  return tier && <GradeBadge tier={tier} />;
}

/** Renders nothing without a score: tables then show a dash. */
export const Score = ({ score, totalMarks }: Pick<Outcome, 'score' | 'totalMarks'>) =>
  score !== null && <Ltr>{`${score} / ${totalMarks}`}</Ltr>;
