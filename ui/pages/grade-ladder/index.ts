export { GradeBadge } from './GradeBadge.tsx';
export { cumulativeGrade, type GradeTier, gradeForScore, gradeLabel, tierBadgeClass } from './ladder.ts';
export { useGradeLadder } from './useGradeLadder.ts';
