import arFallback from '../locales/ar/_fallback.json' with { type: 'json' };
import * as ar from '../locales/ar/index.ts';
import enFallback from '../locales/en/_fallback.json' with { type: 'json' };
import * as en from '../locales/en/index.ts';

export type Language = 'ar' | 'en';

type Key = Paths<typeof en> | keyof typeof enFallback;
type Varied<K> = K extends `${infer Plain}__academic` ? Plain : never;

/** The dotted path of every text, without the `__academic` ones: `useVerticalT` finds those by itself. */
export type TextKey = Exclude<Key, `${string}__academic`>;
/** Texts that are the same for schools and universities. Only `useVerticalT` takes the others. */
export type PlainKey = Exclude<TextKey, Varied<Key>>;
type Paths<T> = {
  [K in keyof T & string]: T[K] extends string ? K : `${K}.${Paths<T[K]>}`;
}[keyof T & string];

export type TextParams = Record<string, string | number>;

type Table = { readonly [name: string]: string | Table };
const english: Table[] = [en, enFallback];
const TABLES: Record<Language, Table[]> = { en: english, ar: [ar, arFallback, ...english] };

/** A text that is missing in the language is shown in English, and an unknown key as it is. */
export function translate(language: Language, key: string, params?: TextParams): string {
  const text = findText(language, key);
  return text === undefined ? key : interpolate(text, params);
}

/** Takes the university's wording where there is one. */
export function translateAcademic(language: Language, key: string, params?: TextParams) {
  const academic = `${key}__academic`;
  return translate(language, isTextKey(academic) ? academic : key, params);
}

/** For keys that are put together at run time: `isTextKey(key) ? t(key) : …`. */
export const isTextKey = <K extends string>(key: K): key is K & TextKey => findText('en', key) !== undefined;

function findText(language: Language, key: string) {
  for (const table of TABLES[language]) {
    const text = lookupTranslation(table, key);
    if (text !== undefined) return text;
  }
}

/** Names can contain dots themselves, such as `student.create` in `activity.action`. */
function lookupTranslation(table: Table, key: string): string | undefined {
  const dot = key.indexOf('.');
  const inner = dot > 0 ? table[key.slice(0, dot)] : undefined;
  const text = typeof inner === 'object' ? lookupTranslation(inner, key.slice(dot + 1)) : undefined;
  const leaf = table[key];
  return text ?? (typeof leaf === 'string' ? leaf : undefined);
}

/** The stored text if placeholders are left in `text`: other programs store notices without their values. */
export const wholeOr = (stored: string | null | undefined, text: string) =>
  (PLACEHOLDER.test(text) && stored) || text;

const PLACEHOLDER = /\{(\w+)\}/;
const PLACEHOLDERS = new RegExp(PLACEHOLDER, 'g');

export function interpolate(text: string, params?: TextParams) {
  if (!params) return text;
  return text.replace(PLACEHOLDERS, (placeholder, name) => String(params[name] ?? placeholder));
}
