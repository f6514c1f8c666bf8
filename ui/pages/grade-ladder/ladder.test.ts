/*
 * Pins the edge cases of the ladder rules with small hand-made ladders: which fault is named
 * first, where odd percentages land, which marks count towards a grade, and which ranges an edit
 * leaves. The grade tests use the default ladder, so changing its labels or bounds can break them.
 */
import { expect, test } from 'vitest';
import { addTier, removeTier } from './editing.ts';
import {
  cumulativeGrade,
  DEFAULT_GRADE_LADDER,
  type GradeTier,
  gradeForScore,
  type Ladder,
  tierForPercent,
  validateGradeLadder,
} from './ladder.ts';

/**
 * `rest` is a loose object so that a case can hold a wrong type, such as a `max` of '49'.
 */
const band = (min: number, max: number, rest: object = {}): GradeTier => ({
  min,
  max,
  label_ar: 'ا',
  label_en: 'A',
  color: 'red',
  passed: true,
  ...rest,
});
const ranges = (ladder: Ladder | null) => ladder?.map(({ min, max }) => `${min}-${max}`).join(' ');

// Two cases hold two faults each. They show that the check goes tier by tier from the lowest, not
// rule by rule over the whole ladder.
test.for<[unknown, string | null]>([
  [DEFAULT_GRADE_LADDER.toReversed(), null],
  [{}, 'empty'],
  [[null], 'must_start_at_zero'],
  [[band(0, 99)], 'must_end_at_hundred'],
  [[band(0, 49), band(60, 50), band(61, 100, { label_en: ' ' })], 'bad_range'],
  [[band(0, 49, { max: '49' }), band(50, 100)], 'bad_range'],
  [[band(0, 49, { label_ar: ' ' }), band(60, 50), band(61, 100)], 'missing_label'],
  [[band(0, 50), band(50, 100)], 'gap_or_overlap'],
  [[band(0, 100, { passed: false })], 'no_passing_tier'],
])('the first fault of a ladder is named (%#)', ([ladder, fault]) => {
  expect(validateGradeLadder(ladder)).toBe(fault && `grade_ladder.errors.${fault}`);
});

// NaN is closer to nothing, so the first tier stays.
test.for([
  [49.5, 'Fail'],
  [49.7, 'Pass'],
  [120, 'Excellent with Honor'],
  [Number.NaN, 'Fail'],
] as const)('%d percent is %s', ([percent, label]) => {
  expect(tierForPercent(percent)?.label_en).toBe(label);
});

test('no marks give no grade, zero marks do, and submitted attempts are pooled', () => {
  expect([gradeForScore(null, 20), gradeForScore(5, 0), cumulativeGrade([])]).toEqual([null, null, null]);
  expect(gradeForScore(0, 20)).toMatchObject({ pct: 0, tier: { label_en: 'Fail' } });
  const attempts = [
    { score: 8, totalMarks: 10, status: 'submitted' },
    { score: 45, totalMarks: 50 },
    { score: 3, totalMarks: 10, status: 'expired' },
  ];
  // 8 + 45 out of 10 + 50 is 53 of 60, about 88.3 percent. The expired attempt is left out, while
  // the one without a status counts.
  expect(cumulativeGrade(attempts)).toMatchObject({
    totalScore: 53,
    totalPossible: 60,
    examCount: 2,
    tier: { label_en: 'Excellent' },
  });
});

test('adding and removing a tier leave no gap, and never touch the ladder that they were given', () => {
  const ladder = [band(0, 49), band(50, 98), band(99, 100)] as const;
  expect(ranges(removeTier(ladder, ladder[0]))).toBe('0-98 99-100');
  expect(ranges(removeTier(ladder, ladder[2]))).toBe('0-49 50-100');
  expect(ranges(addTier(ladder))).toBe('0-49 50-98 99-99 100-100');
  expect(addTier([band(0, 99), band(100, 100)])).toBeNull();
  expect(ranges(ladder)).toBe('0-49 50-98 99-100');
});
