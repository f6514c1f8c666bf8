import { isTextKey } from '../../../common/texts.ts';
import type { RowFailure } from '../../../host/lib/import/batch.ts';
import type { VerticalT } from '../../shell/contexts/language.tsx';
import { errToMessage } from '../../shell/data/errors.ts';

/** Why the host refused a row. Some reasons have a shorter text here. Several details each get their own text. */
export function describeFailure({ details, ...failure }: RowFailure, t: VerticalT) {
  const brief = `bulk_import.refused.${failure.reason}`;
  if (isTextKey(brief)) return t(brief);
  const message = t('bulk_import.refused.other');
  return [details]
    .flat()
    .map(each => errToMessage({ ...failure, message, details: each }, t))
    .join(t('bulk_import.refused.separator'));
}
