import {
  interpolate,
  type Language,
  type TextKey,
  type TextParams,
  translate,
  translateAcademic,
} from '../../../common/texts.ts';
import { bdi, escape } from './blocks.ts';

type MailKey = TextKey extends infer Key ? (Key extends `mail.${infer Name}` ? Name : never) : never;

/** In the texts of `mail`, **words** are bold in HTML. Plain text has no asterisks. */
const BOLD = /\*\*(.+?)\*\*/g;

export type Wording = ReturnType<typeof mailWording>;

/** Arabic for `ar`, English for every other locale. */
export function mailWording(locale: string | null | undefined, vertical?: string) {
  const isArabic = locale === 'ar';
  const language: Language = isArabic ? 'ar' : 'en';
  const find = (key: MailKey) =>
    (vertical === 'academic' ? translateAcademic : translate)(language, `mail.${key}`);
  const isolate = isArabic ? bdi : escape;

  return {
    locale,
    language,
    isArabic,
    text: (key: MailKey, params?: TextParams) => interpolate(find(key).replace(BOLD, '$1'), params),
    html: (key: MailKey, paramsHtml?: TextParams) =>
      interpolate(escape(find(key)).replace(BOLD, '<strong>$1</strong>'), paramsHtml),
    /** Escapes a value, and keeps Arabic text around it from reordering it. */
    isolate,
    strong: (value: string) => `<strong>${isolate(value)}</strong>`,
  };
}

type Part = string | false | null | undefined;

/** Missing parts leave no gap. */
export const lines = (...parts: Part[]) => parts.filter(Boolean).join('\n');
export const paragraphs = (...parts: Part[]) => parts.filter(Boolean).join('\n\n');
