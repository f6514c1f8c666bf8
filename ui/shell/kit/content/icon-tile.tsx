import type { LucideIcon } from 'lucide-react';
import { cx } from '../cx.ts';

/** Meanings first, then the accents, which identify a section or a person and never a state. */
export type Tone =
  | 'primary'
  | 'success'
  | 'warning'
  | 'danger'
  | 'info'
  | 'neutral'
  | 'sky'
  | 'lavender'
  | 'lime'
  | 'peach'
  | 'mint'
  | 'rose';

/** How a kind of thing is marked: `<IconTile {...style} />`. */
export interface TileStyle {
  icon: LucideIcon;
  tone: Tone;
}

interface IconTileProps {
  icon: LucideIcon;
  tone?: Tone;
  size?: 'lg';
}

export const IconTile = ({ icon: Icon, tone = 'neutral', size }: IconTileProps) => (
  <span className={cx('icon-tile', size, `tone-${tone}`)}>
    <Icon className={size && 'icon-lg'} />
  </span>
);
