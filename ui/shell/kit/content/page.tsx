import { ArrowLeft, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { useNavigate } from 'react-router-dom';
import { useLanguage } from '../../contexts/language.tsx';
import { Button } from '../button.tsx';
import { IconTile, type Tone } from './icon-tile.tsx';

interface PageHeaderProps {
  title: ReactNode;
  subtitle?: ReactNode;
  icon?: LucideIcon;
  /** The accent of the page's section. */
  tone?: Tone;
  actions?: ReactNode;
}

export function PageHeader({ title, subtitle, icon, tone = 'primary', actions }: PageHeaderProps) {
  const { dir } = useLanguage();
  return (
    <header className="page-header" dir={dir}>
      {icon && <IconTile icon={icon} tone={tone} size="lg" />}
      <div className="titles">
        <h1>{title}</h1>
        {subtitle && <p>{subtitle}</p>}
      </div>
      {actions && <div className="actions">{actions}</div>}
    </header>
  );
}

/** From one record's page to its list. */
export function BackButton({ to }: { to: string }) {
  const { t } = useLanguage();
  const navigate = useNavigate();
  return (
    <Button icon={ArrowLeft} onClick={() => navigate(to)}>
      {t('common.back')}
    </Button>
  );
}

/** For a page inside another one, which has no header for them. */
export const PageActions = ({ children }: { children: ReactNode }) => (
  <div className="page-actions">{children}</div>
);

/** The row of search field, selects and pills between the page's header and its list. */
export const Filters = ({ children }: { children: ReactNode }) => <div className="filters">{children}</div>;
