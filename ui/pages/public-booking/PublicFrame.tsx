import { Languages } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { NavLink, useSearchParams } from 'react-router-dom';
import type { Language } from '../../../common/texts.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useUser } from '../../shell/contexts/session.tsx';
import { readStored, store } from '../../shell/data/preferences.ts';
import { Button, usePageLook } from '../../shell/kit/index.ts';
import LANGUAGE_NAMES from './language-names.json' with { type: 'json' };
import { useFormTexts } from './texts.ts';

interface PublicFrameProps {
  title?: string;
  subtitle?: string;
  hideHeader?: boolean;
  /** A button for signed-in staff, beside the way back to the application. */
  next?: ReactNode;
  children: ReactNode;
}

/** For the pages that families see: always light, and with its own choice of language. */
export function PublicFrame({ title, subtitle, hideHeader, next, children }: PublicFrameProps) {
  const asked = useSearchParams()[0].get('lang');
  const [language, setLanguage] = useState<Language>(() =>
    (asked ?? readStored('morvelo_lang')) === 'ar' ? 'ar' : 'en',
  );
  usePageLook(language, 'light');
  const { dir } = useLanguage();
  const say = useFormTexts();
  const isDesk = useUser() !== null;
  const other = language === 'ar' ? 'en' : 'ar';

  function toggle() {
    store('morvelo_lang', other);
    setLanguage(other);
  }

  return (
    <div className="min-h-screen px-3 py-4 sm:py-12" dir={dir}>
      <main className="card mx-auto flex max-w-[34rem] flex-col gap-5 p-4 sm:p-7">
        {!hideHeader && (
          <header className="grid grid-cols-[1fr_auto] items-center gap-x-3 gap-y-1">
            <h1 className="font-semibold text-xl">{title}</h1>
            <Button icon={Languages} lang={other} onClick={toggle}>
              {LANGUAGE_NAMES[other]}
            </Button>
            {subtitle && <p className="muted col-span-2">{subtitle}</p>}
          </header>
        )}
        {children}
        {isDesk && (
          <footer className="flex flex-wrap justify-between gap-2 border-line border-t pt-4">
            <NavLink to="/forms" className="btn btn-ghost">
              {say('backToDesk')}
            </NavLink>
            {next}
          </footer>
        )}
      </main>
    </div>
  );
}
