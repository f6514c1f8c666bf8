import { Moon, Sun } from 'lucide-react';
import type { ReactNode } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { useTheme } from '../../shell/contexts/theme.tsx';
import { store } from '../../shell/data/preferences.ts';
import { Button } from '../../shell/kit/index.ts';
import { EntryCard } from './EntryCard.tsx';

const FIRST_RUN = 'morvelo_setup_complete';

/** True if nothing can be stored, or the setup would return at every start. */
export function isFirstRunDone() {
  try {
    return Boolean(localStorage.getItem(FIRST_RUN));
  } catch {
    return true;
  }
}

const TEXTS = {
  ar: {
    heading: 'أهلاً بيك في مورفيلو',
    subheading: 'اختار اللغة والمظهر اللي يناسبك للبدء',
    language: 'اللغة',
    theme: 'المظهر',
    dark: 'داكن',
    light: 'فاتح',
    start: 'يلا نبدأ',
    hint: 'تقدر تغيّرهم في أي وقت من شريط القوائم العلوي',
  },
  en: {
    heading: 'Welcome to Morvelo',
    subheading: 'Pick your language and theme to get started',
    language: 'Language',
    theme: 'Theme',
    dark: 'Dark',
    light: 'Light',
    start: 'Get Started',
    hint: 'You can change either of these any time from the top bar',
  },
};

export function FirstRunSetup({ onDone }: { onDone: () => void }) {
  const { language, setLanguage } = useLanguage();
  const { theme, setTheme } = useTheme();
  const texts = TEXTS[language];

  const start = () => {
    store(FIRST_RUN, '1');
    onDone();
  };

  return (
    <EntryCard title={texts.heading} subtitle={texts.subheading}>
      <div className="entry-form">
        <h2>{texts.language}</h2>
        <div className="pair">
          <SetupOptionButton active={language === 'ar'} onClick={() => setLanguage('ar')}>
            العربية
          </SetupOptionButton>
          <SetupOptionButton active={language === 'en'} onClick={() => setLanguage('en')}>
            English
          </SetupOptionButton>
        </div>
        <h2>{texts.theme}</h2>
        <div className="pair">
          <SetupOptionButton active={theme === 'dark'} onClick={() => setTheme('dark')}>
            <Moon />
            {texts.dark}
          </SetupOptionButton>
          <SetupOptionButton active={theme === 'light'} onClick={() => setTheme('light')}>
            <Sun />
            {texts.light}
          </SetupOptionButton>
        </div>
        <Button variant="primary" size="lg" className="btn-block" onClick={start}>
          {texts.start}
        </Button>
        <p className="hint">{texts.hint}</p>
      </div>
    </EntryCard>
  );
}

interface SetupOptionButtonProps {
  active: boolean;
  onClick: () => void;
  children: ReactNode;
}

const SetupOptionButton = ({ active, onClick, children }: SetupOptionButtonProps) => (
  <button type="button" className="choice" aria-pressed={active} onClick={onClick}>
    {children}
  </button>
);
