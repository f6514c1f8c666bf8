import type { LucideIcon } from 'lucide-react';
import { IconTile, Ltr, type Tone } from '../../shell/kit/index.ts';
import type { Occurrence } from './occurrences.ts';

/* What a lesson's popover and its dialogs share. */

export interface LessonChangeProps {
  occurrence: Occurrence;
  onChanged: () => void;
  onClose: () => void;
}

export const SlotLine = ({ occurrence }: { occurrence: Occurrence }) => (
  <Ltr>{`${occurrence.originalDate} • ${occurrence.originalStartTime}–${occurrence.originalEndTime}`}</Ltr>
);

export const TitleWithIcon = ({
  icon,
  tone,
  children,
}: {
  icon: LucideIcon;
  tone: Tone;
  children: string;
}) => (
  <span className="mb-1 flex items-center gap-3">
    <IconTile icon={icon} tone={tone} />
    {children}
  </span>
);
