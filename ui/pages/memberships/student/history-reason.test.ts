import { expect, test } from 'vitest';
import { translate } from '../../../../common/texts.ts';
import { describeReason } from './history-reason.ts';

test.each([
  ['paid', '300 EGP · ? · R-17', '300 جنيه · ? · R-17'],
  ['promoted_auto', 'spend=350.5 EGP · attendance=12', 'إنفاق 350.5 جنيه · حضور 12 حصة'],
  ['expired', 'auto-expired on read (expiresAt passed)', 'انتهت لوحدها لما مدتها خلصت'],
  ['changed', 'bulk-assign: أوائل', 'تخصيص جماعي: أوائل'],
  ['cancelled', '300 EGP · refunded', '300 EGP · refunded'],
])('%s for "%s" reads "%s"', (action, stored, shown) => {
  expect(describeReason(action, stored, (key, params) => translate('ar', key, params))).toBe(shown);
});
