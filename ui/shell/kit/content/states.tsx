import { CircleAlert, Info, LoaderCircle, type LucideIcon, RotateCw, TriangleAlert } from 'lucide-react';
import type { CSSProperties, ReactNode } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { Button } from '../button.tsx';
import { IconTile } from './icon-tile.tsx';

interface EmptyStateProps {
  icon?: LucideIcon;
  title: ReactNode;
  description?: ReactNode;
  action?: ReactNode;
}

export const EmptyState = ({ icon, title, description, action }: EmptyStateProps) => (
  <div className="empty">
    {icon && <IconTile icon={icon} size="lg" />}
    <h3>{title}</h3>
    {description && <p>{description}</p>}
    {action}
  </div>
);

export function LoadingState({ label }: { label?: string }) {
  const { t } = useLanguage();
  return (
    <p className="loading" role="status">
      <LoaderCircle className="spin" />
      {label ?? t('common.loading')}
    </p>
  );
}

interface BannerProps {
  tone: 'danger' | 'warning' | 'info';
  children: ReactNode;
  action?: ReactNode;
}

const BANNER_ICONS = { danger: CircleAlert, warning: TriangleAlert, info: Info };

export function Banner({ tone, children, action }: BannerProps) {
  const Icon = BANNER_ICONS[tone];
  return (
    <div className={`banner tone-${tone}`} role={tone === 'danger' ? 'alert' : undefined}>
      <Icon />
      <div>{children}</div>
      {action}
    </div>
  );
}

interface ErrorStateProps {
  message: ReactNode;
  onRetry: () => void;
}

/** Above or instead of a list that couldn't be loaded. */
export function ErrorState({ message, onRetry }: ErrorStateProps) {
  const { t } = useLanguage();
  const retry = (
    <Button variant="ghost" size="sm" icon={RotateCw} onClick={onRetry}>
      {t('common.refresh')}
    </Button>
  );
  return (
    <Banner tone="danger" action={retry}>
      {message}
    </Banner>
  );
}

/** A pulsing block in the shape of what is coming. */
export const Skeleton = (style: Pick<CSSProperties, 'width' | 'height' | 'borderRadius'>) => (
  <span className="skeleton" style={style} aria-hidden />
);
