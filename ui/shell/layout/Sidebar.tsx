import { ChevronDown, PanelLeftClose, PanelLeftOpen } from 'lucide-react';
import { useState } from 'react';
import { Link, useLocation } from 'react-router-dom';
import mark from '../../styles/mark.svg';
import { useLanguage, useVerticalT } from '../contexts/language.tsx';
import { useAuthz } from '../contexts/session.tsx';
import { readStoredJson, store } from '../data/preferences.ts';
import type { Slots } from './domain.ts';
import { isWithin, NAV_SECTIONS, type NavItem, type NavSection, PAGES } from './navigation.ts';

export function Sidebar({ CallList }: Slots) {
  const { t, dir } = useLanguage();
  const [collapsed, setCollapsed] = useState(false);
  const toggleLabel = t(collapsed ? 'nav.expand_sidebar' : 'nav.collapse_sidebar');
  const ToggleIcon = collapsed ? PanelLeftOpen : PanelLeftClose;

  return (
    <aside className="sidebar" dir={dir} data-folded={collapsed || undefined}>
      <div className="brand">
        <img src={mark} alt={t('nav.brand')} />
        <div>
          <b>{t('nav.brand')}</b>
          <small>{t('nav.brand_subtitle')}</small>
        </div>
      </div>
      <nav className="nav">
        <SideNavItem item={PAGES.dashboard} collapsed={collapsed} />
        <Sections collapsed={collapsed} />
      </nav>
      {CallList && <CallList collapsed={collapsed} onExpand={() => setCollapsed(false)} />}
      <div className="sidebar-foot">
        <button
          type="button"
          className="nav-item"
          title={toggleLabel}
          aria-label={toggleLabel}
          onClick={() => setCollapsed(!collapsed)}
        >
          <span className="tile">
            <ToggleIcon />
          </span>
          <span>{toggleLabel}</span>
        </button>
      </div>
    </aside>
  );
}

function Sections({ collapsed }: { collapsed: boolean }) {
  const { role, loading } = useAuthz();
  const [folded, setFolded] = useState(readFolded);

  const flip = (key: string) => {
    const next = { ...folded, [key]: !folded[key] };
    setFolded(next);
    store(FOLDED, JSON.stringify(next));
  };

  // Nothing until the permissions are loaded, since the entries would move then.
  if (loading && !role) return null;
  return NAV_SECTIONS.map(section => (
    <Section
      key={section.key}
      section={section}
      collapsed={collapsed}
      open={collapsed || !folded[section.key]}
      onFlip={() => flip(section.key)}
    />
  ));
}

interface SectionProps {
  section: NavSection;
  collapsed: boolean;
  open: boolean;
  onFlip: () => void;
}

function Section({ section, collapsed, open, onFlip }: SectionProps) {
  const { t } = useLanguage();
  const title = useVerticalT()(section.titleKey);
  const { pathname } = useLocation();
  const items = section.items.filter(useVisibility());
  if (items.length === 0) return null;

  const holdsPage = section.items.some(item => isWithin(pathname, item));
  return (
    <section className="nav-section">
      {!collapsed && (
        <button
          type="button"
          className="nav-head"
          aria-expanded={open}
          title={t(open ? 'nav.collapse_section' : 'nav.expand_section')}
          onClick={onFlip}
        >
          <section.icon className="icon-sm" />
          <span>{title}</span>
          {!open && holdsPage && <span className="nav-dot" title={title} />}
          <ChevronDown className="icon-sm chev" />
        </button>
      )}
      <div className="nav-items" inert={!open}>
        <div>
          {items.map(item => (
            <SideNavItem key={item.to} item={item} collapsed={collapsed} />
          ))}
        </div>
      </div>
    </section>
  );
}

function SideNavItem({ item, collapsed }: { item: NavItem; collapsed: boolean }) {
  const label = useVerticalT()(item.labelKey);
  const isCurrent = isWithin(useLocation().pathname, item);
  return (
    <Link
      ref={isCurrent ? bringIntoView : undefined}
      to={item.to}
      className={`nav-item tone-${item.accent}`}
      aria-current={isCurrent ? 'page' : undefined}
      aria-label={label}
      title={collapsed ? label : undefined}
    >
      <span className="tile">
        <item.icon />
      </span>
      <span>{label}</span>
    </Link>
  );
}

/** The current page's entry may be out of view, since the sidebar is longer than most windows. */
function bringIntoView(link: HTMLElement | null) {
  if (!link || link.closest('[inert]')) return;
  requestAnimationFrame(() => link.scrollIntoView({ block: 'nearest' })); // now it would cause a second layout
}

function useVisibility() {
  const { has, isAdmin } = useAuthz();
  return ({ adminOnly, perm }: NavItem) => (isAdmin || !adminOnly) && (!perm || has(perm));
}

const FOLDED = 'sidenav.collapsedSections.v1';
const readFolded = () => readStoredJson<Record<string, boolean>>(FOLDED) ?? {};
