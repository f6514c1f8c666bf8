/*
 * Turns marks into grades by way of a ladder, a list of percentage ranges that together cover 0 to
 * 100. Marks become a percentage in `gradeForScore`, which asks `tierForPercent` for the tier;
 * `cumulativeGrade` pools several attempts first and then takes the same path. A ladder from
 * outside should pass `validateGradeLadder` before it is used, since the lookups do not check it.
 */
import type { Language, PlainKey } from '../../../common/texts.ts';
import defaultLadder from './default-ladder.json' with { type: 'json' };

export const GRADE_LADDER_COLORS = [
  'red',
  'orange',
  'amber',
  'yellow',
  'lime',
  'green',
  'emerald',
  'teal',
  'sky',
  'blue',
  'indigo',
  'purple',
  'pink',
  'burgundy',
  'slate',
  'bronze',
  'silver',
  'gold',
] as const;

/** As it is stored. `min` and `max` are percentages, both inclusive. */
export interface GradeTier {
  min: number;
  max: number;
  label_ar: string;
  label_en: string;
  color: (typeof GRADE_LADDER_COLORS)[number];
  passed: boolean;
  /** Stored only when true. */
  honor?: boolean;
}

export type Ladder = readonly GradeTier[];

export const DEFAULT_GRADE_LADDER = defaultLadder as Ladder;

/**
 * Sorts a copy, so the caller's ladder keeps its order.
 */
export const ascending = (ladder: Ladder) => ladder.toSorted((a, b) => a.min - b.min);

export const gradeLabel = (tier: GradeTier, language: Language) =>
  language === 'ar' ? tier.label_ar : tier.label_en;

/** The text of the first fault, or null. `ladder` can be anything, since other programs store it too. */
export function validateGradeLadder(ladder: unknown): PlainKey | null {
  if (!Array.isArray(ladder) || ladder.length === 0) return 'grade_ladder.errors.empty';
  // Spreading turns a null entry into an empty object, so reading its `min` gives a fault instead
  // of throwing.
  const tiers = ascending(ladder.map(tier => ({ ...tier })));
  if (tiers[0]?.min !== 0) return 'grade_ladder.errors.must_start_at_zero';
  if (tiers.at(-1)?.max !== 100) return 'grade_ladder.errors.must_end_at_hundred';

  let expectedMin = 0;
  for (const { min, max, label_ar, label_en } of tiers) {
    // `Number.isFinite` does not convert, so the text '49' is refused as well as NaN.
    const numeric = Number.isFinite(min) && Number.isFinite(max);
    if (!numeric || min < 0 || max > 100 || min > max) return 'grade_ladder.errors.bad_range';
    if (isBlank(label_ar) || isBlank(label_en)) return 'grade_ladder.errors.missing_label';
    if (min !== expectedMin) return 'grade_ladder.errors.gap_or_overlap';
    // Both ends are inclusive: after 0-49 the next tier must begin at 50. After 0-50 it must begin
    // at 51, so 50-100 is an overlap.
    expectedMin = max + 1;
  }
  return tiers.some(tier => tier.passed) ? null : 'grade_ladder.errors.no_passing_tier';
}

const isBlank = (label: unknown) => typeof label !== 'string' || !label.trim();

/** A percentage between two tiers, such as 49.7, gets the nearer one. */
export function tierForPercent(percent: number, ladder: Ladder | null = DEFAULT_GRADE_LADDER) {
  if (!ladder?.length) return null;
  const clamped = Math.min(100, Math.max(0, percent));
  // Zero inside the tier. For 49.7, a tier ending at 49 is 0.7 away and one starting at 50 is 0.3
  // away, so the second wins.
  const distance = ({ min, max }: GradeTier) => Math.max(min - clamped, clamped - max, 0);
  // A tie keeps the tier that is listed first.
  return ladder.reduce((nearest, tier) => (distance(tier) < distance(nearest) ? tier : nearest));
}

/** The database returns decimals as texts. */
type Marks = number | string | null | undefined;

export function gradeForScore(score: Marks, total: Marks, ladder: Ladder = DEFAULT_GRADE_LADDER) {
  // Written as a negated comparison so that a total that is NaN is refused along with zero and
  // null. A score of 0 still gets a grade.
  if (score == null || !(Number(total) > 0)) return null;
  const pct = (Number(score) / Number(total)) * 100;
  return { pct, tier: tierForPercent(pct, ladder) };
}

/** Adds up the marks of all submitted attempts, so that an exam with more marks counts more. */
export function cumulativeGrade(
  attempts: readonly { score?: Marks; totalMarks?: Marks; status?: string | null }[],
  ladder: Ladder = DEFAULT_GRADE_LADDER,
) {
  const counted = attempts.filter(
    ({ status, score, totalMarks }) =>
      (!status || status === 'submitted') && score != null && Number(totalMarks) > 0,
  );
  // Without `Number`, marks that arrive as texts would be joined instead of added.
  const totalScore = counted.reduce((sum, { score }) => sum + Number(score), 0);
  const totalPossible = counted.reduce((sum, { totalMarks }) => sum + Number(totalMarks), 0);
  const grade = gradeForScore(totalScore, totalPossible, ladder);
  return grade && { ...grade, totalScore, totalPossible, examCount: counted.length };
}

/**
 * Validation does not look at colours, so an unknown one falls back to the neutral tone here.
 */
export const tierBadgeClass = (tier?: GradeTier | null) =>
  tier && GRADE_LADDER_COLORS.includes(tier.color) ? `grade-tone grade-${tier.color}` : 'tone-neutral';
