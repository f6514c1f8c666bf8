import { useLocation } from 'react-router-dom';
import { useVerticalT } from '../contexts/language.tsx';
import { EmptyState } from '../kit/index.ts';
import { isWithin, PAGES } from './navigation.ts';

/** Stands where a part of the application is still to come: its name and nothing else. */
export function QuietPage() {
  const t = useVerticalT();
  const { pathname } = useLocation();
  const page = Object.values(PAGES).find(item => isWithin(pathname, item));
  return page && <EmptyState icon={page.icon} title={t(page.labelKey)} />;
}
