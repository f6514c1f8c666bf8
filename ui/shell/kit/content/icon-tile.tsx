import type { LucideIcon } from 'lucide-react';
import { cx } from '../cx.ts';

/** The first six have a meaning. The others are accents for sections and persons, never for a state. */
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

/** For constants: `<IconTile {...STYLES[kind]} />`. */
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
