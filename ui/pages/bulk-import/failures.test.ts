import { expect, test } from 'vitest';
import { translate } from '../../../common/texts.ts';
import type { RowFailure } from '../../../host/lib/import/batch.ts';
import { describeFailure } from './failures.ts';

test.for<[Partial<RowFailure>, string]>([
  [{ code: '22003' }, 'One of the numbers is too large. Check it and try again.'],
  [{ code: '23505', reason: 'teacher_email_taken' }, 'This email is already registered'],
  [{ code: '22021' }, "Couldn't be saved. Check its values and try again."],
])('a row refused with %j is told in words for people', ([why, text]) => {
  const failure: RowFailure = { __error: true, rowNum: 2, message: 'A value was refused', ...why };
  expect(describeFailure(failure, (key, params) => translate('en', key, params))).toBe(text);
});
