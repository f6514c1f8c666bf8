import { isTextKey } from '../../../common/texts.ts';
import type { Translate } from '../../shell/contexts/language.tsx';

/** For sessions and check-ins. A method of other programs, for which there is no text, is shown as it is stored. */
export function methodName(method: string, t: Translate) {
  const key = `attendance.method.${method}` as const;
  return isTextKey(key) ? t(key) : method;
}
