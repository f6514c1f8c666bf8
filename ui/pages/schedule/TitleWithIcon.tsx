import type { LucideIcon } from 'lucide-react';
import { IconTile, type Tone } from '../../shell/kit/index.ts';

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
