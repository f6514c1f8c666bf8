import { isTextKey } from '../../../common/texts.ts';
import type { Translate } from '../../shell/contexts/language.tsx';

/** How a session takes attendance, or a student checked in. One that only another program knows reads as stored. */
export function methodName(method: string, t: Translate) {
  const key = `attendance.method.${method}` as const;
  return isTextKey(key) ? t(key) : method;
}
