import type { Occurrence } from '../../../common/occurrences.ts';
import { Ltr } from '../../shell/kit/index.ts';

export interface LessonChangeProps {
  occurrence: Occurrence;
  onChanged: () => void;
  onClose: () => void;
}

export const SlotLine = ({ occurrence }: { occurrence: Occurrence }) => (
  <Ltr>{`${occurrence.originalDate} • ${occurrence.originalStartTime}–${occurrence.originalEndTime}`}</Ltr>
);
