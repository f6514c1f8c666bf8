import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import {
  type Language,
  type PlainKey,
  type TextKey,
  type TextParams,
  translate,
  translateAcademic,
} from '../../../common/texts.ts';
import { api } from '../data/api.ts';
import { readStored, store } from '../data/preferences.ts';
import { useVertical } from './vertical.ts';

export type { Language, PlainKey, TextKey } from '../../../common/texts.ts';
/** Takes only texts that are the same for schools and universities. */
export type Translate = (key: PlainKey, params?: TextParams) => string;
/** Takes all texts, and chooses the centre's wording. */
export type VerticalT = (key: TextKey, params?: TextParams) => string;

const LanguageContext = createContext({
  ...languageRecord('en', key => key),
  setPageLanguage: (_language: Language | null) => {},
});

export const useLanguage = () => useContext(LanguageContext);

/** Like `t` of `useLanguage`, but with the `key__academic` texts if the centre is a university teacher's. */
export function useVerticalT(): VerticalT {
  const { language, t } = useLanguage();
  const { isAcademic } = useVertical();
  return useMemo(
    () => (isAcademic ? (key, params) => translateAcademic(language, key, params) : (t as VerticalT)),
    [language, t, isAcademic],
  );
}

export function LanguageProvider({ children }: { children: ReactNode }) {
  const [ownLanguage, setLanguage] = useState<Language>(() =>
    readStored('morvelo_lang') === 'en' ? 'en' : 'ar',
  );
  const [pageLanguage, setPageLanguage] = useState<Language | null>(null);
  const language = pageLanguage ?? ownLanguage;

  useEffect(() => {
    // The document is left to right in both languages. Layout, menus and dialogs set their own direction.
    Object.assign(document.documentElement, { lang: language, dir: 'ltr' });
    api.desktopPush.setLanguage(language).catch(() => {}); // then only the desktop notifications keep the old language
  }, [language]);

  const context = useMemo(() => {
    const t: Translate = (key, params) => translate(language, key, params);
    const record = languageRecord(language, t, chosen => {
      store('morvelo_lang', chosen);
      setLanguage(chosen);
    });
    return { ...record, setPageLanguage };
  }, [language]);

  return <LanguageContext value={context}>{children}</LanguageContext>;
}

function languageRecord(language: Language, t: Translate, setLanguage = (_chosen: Language) => {}) {
  const isRTL = language === 'ar';
  const dir: 'rtl' | 'ltr' = isRTL ? 'rtl' : 'ltr';
  return { language, setLanguage, t, isRTL, dir };
}
