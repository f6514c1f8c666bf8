export { GradeBadge } from './GradeBadge.tsx';
export { GradeLadderCard } from './GradeLadderCard.tsx';
export { cumulativeGrade, type GradeTier, gradeForScore, gradeLabel, tierBadgeClass } from './ladder.ts';
export { useGradeLadder } from './useGradeLadder.ts';
