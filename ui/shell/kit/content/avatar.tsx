import { Avatar as Radix } from 'radix-ui';
import type { ReactNode } from 'react';
import { userInitial } from '../../display/initial.ts';
import { cx } from '../cx.ts';
import type { Tone } from './icon-tile.tsx';

interface AvatarProps {
  name: string | null | undefined;
  src?: string | null;
  tone?: Tone;
  size?: 'sm' | 'lg';
  square?: boolean;
  /** Instead of the name's first letter. */
  children?: ReactNode;
}

/** A person's photo, or the first letter of the name if there is none or it can't be loaded. */
export const Avatar = ({ name, src, tone = 'primary', size, square, children }: AvatarProps) => (
  <Radix.Root className={cx('avatar', size, square && 'sq', `tone-${tone}`)} aria-hidden>
    <Radix.Image src={src || undefined} alt="" />
    <Radix.Fallback>{children ?? userInitial(name)}</Radix.Fallback>
  </Radix.Root>
);
