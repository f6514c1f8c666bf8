import { cx } from './cx.ts';

interface CountBadgeProps {
  count?: number;
  /** Above it the badge reads "99+". */
  most?: number;
  /** On the corner of an icon button of the header. */
  corner?: boolean;
}

export const CountBadge = ({ count = 0, most = 99, corner }: CountBadgeProps) =>
  count > 0 && (
    <span className={cx('count-badge', corner && 'corner')} dir="ltr">
      {count > most ? `${most}+` : count}
    </span>
  );
