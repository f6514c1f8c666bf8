import type { Occurrence } from '../../../common/occurrences.ts';
import { Ltr } from '../../shell/kit/index.ts';

/* What a lesson's popover and its dialogs share. */

export interface LessonChangeProps {
  occurrence: Occurrence;
  /** The change may be stored, though it isn't answered yet. */
  onStored: () => void;
  onChanged: () => void;
  onClose: () => void;
}

export const SlotLine = ({ occurrence }: { occurrence: Occurrence }) => (
  <Ltr>{`${occurrence.originalDate} • ${occurrence.originalStartTime}–${occurrence.originalEndTime}`}</Ltr>
);

const STORED_MS = 2000;

/** A change is stored within moments, but answered only when all families have been tried: it shows meanwhile. */
export function showStored<T>(change: Promise<T>, onStored: () => void) {
  const timer = setInterval(onStored, STORED_MS);
  return change.finally(() => clearInterval(timer));
}
