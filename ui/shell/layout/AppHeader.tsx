import { ChevronDown, Languages, LoaderCircle, LogOut, Moon, Settings, Sun, User } from 'lucide-react';
import { useNavigate } from 'react-router-dom';
import { now } from '../../../common/clock.ts';
import { useLanguage } from '../contexts/language.tsx';
import { useUser } from '../contexts/session.tsx';
import { useTheme } from '../contexts/theme.tsx';
import { api } from '../data/api.ts';
import { useAction } from '../data/operations.ts';
import { store } from '../data/preferences.ts';
import { Avatar, Menu, MenuItem, MenuLine } from '../kit/index.ts';
import type { Slots } from './domain.ts';
import { HeaderSearch } from './HeaderSearch.tsx';
import { useMayEnd } from './LeavingGuard.tsx';

/** Keeps its order from left to right in both languages. */
export const AppHeader = ({ BranchSwitcher, SupportButton, NotificationsBell }: Slots) => (
  <header className="header">
    <HeaderSearch />
    <span className="push" />
    {BranchSwitcher && <BranchSwitcher />}
    {SupportButton && <SupportButton />}
    <LanguageButton />
    <ThemeButton />
    {NotificationsBell && <NotificationsBell />}
    <span className="divider-v" />
    <UserMenu />
  </header>
);

function LanguageButton() {
  const { language, setLanguage, t } = useLanguage();
  const other = language === 'ar' ? 'en' : 'ar';
  return (
    <button
      type="button"
      className="header-btn"
      title={t('header.switch_language')}
      onClick={() => setLanguage(other)}
    >
      <Languages />
      {other.toUpperCase()}
    </button>
  );
}

function ThemeButton() {
  const { t } = useLanguage();
  const { theme, toggle } = useTheme();
  const Icon = theme === 'dark' ? Moon : Sun;
  return (
    <button
      type="button"
      className="header-btn"
      title={t(theme === 'dark' ? 'header.switch_to_light' : 'header.switch_to_dark')}
      aria-label={t('header.toggle_theme')}
      onClick={toggle}
    >
      <Icon key={theme} className="turn-in" />
    </button>
  );
}

function UserMenu() {
  const { t, isRTL } = useLanguage();
  const navigate = useNavigate();
  const user = useUser();
  const mayEnd = useMayEnd();
  const name = user?.name || user?.email.split('@')[0] || t('common.user_fallback');

  const signOut = useAction(async () => {
    if (!(await mayEnd())) return false;
    await api.auth.signOut();
    store('morvelo:auth-changed', String(+now()));
    window.location.reload(); // without a user it opens the login
  });

  const button = (
    <button type="button" className="header-btn user-button" title={name}>
      <Avatar name={user?.name || user?.email} size="sm" square />
      <span className="label-1 truncate" dir="auto">
        {name}
      </span>
      {signOut.busy ? <LoaderCircle className="icon-sm spin" /> : <ChevronDown className="icon-sm" />}
    </button>
  );
  return (
    // Aligned with the button's right edge in both languages, or it would cover the sidebar.
    <Menu trigger={button} align={isRTL ? 'start' : 'end'}>
      <div className="user-card">
        <b className="truncate" dir="auto">
          {name}
        </b>
        {user?.email && (
          <small className="truncate" dir="auto">
            {user.email}
          </small>
        )}
      </div>
      <MenuItem icon={User} onSelect={() => navigate('/profile')}>
        {t('header.my_profile')}
      </MenuItem>
      <MenuItem icon={Settings} onSelect={() => navigate('/settings')}>
        {t('common.settings')}
      </MenuItem>
      <MenuLine />
      <MenuItem icon={LogOut} danger onSelect={signOut}>
        {t('common.logout')}
      </MenuItem>
    </Menu>
  );
}
