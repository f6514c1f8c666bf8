import { addDays, addMonths, today } from '../../common/day.ts';
import { fillCentre } from '../sample/centre.ts';
import { SIZES } from '../sample/context.ts';
import { ALPHA } from '../sample/index.ts';
import { type Measure, time } from './measure.ts';

/** A month in a large centre whose teachers all work on commission. */
export const settle: Measure = async ground => {
  await fillCentre(ground.database.db, ALPHA, 'large');
  await ground.database.query(
    `update teachers set commission_type = 'percent', commission = 50 where commission_type = 'none'`,
  );
  const host = await ground.startHost();
  await host.signIn('owner@alpha.test');
  ground.database.delay(50);

  const periodStart = `${today().slice(0, 8)}01`;
  const periodEnd = addDays(addMonths(periodStart, 1), -1);
  const settleMs = await time(() => host.api.commissions.settle({ periodStart, periodEnd }));
  const { teachers, enrolments } = SIZES.large;
  return {
    figures: { settleMs },
    lines: [
      `a month of ${teachers} teachers and ${enrolments} enrolments settled, 50 ms away: ${settleMs} ms (aim 5000)`,
    ],
  };
};
