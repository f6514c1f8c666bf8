import arFallback from '../locales/ar/_fallback.json' with { type: 'json' };
import * as ar from '../locales/ar/index.ts';
import enFallback from '../locales/en/_fallback.json' with { type: 'json' };
import * as en from '../locales/en/index.ts';

export type Language = 'ar' | 'en';

type Key = Paths<typeof en> | keyof typeof enFallback;
type Varied<K> = K extends `${infer Plain}__academic` ? Plain : never;

/** The dotted path of every text. Academic twins are left out: `useVerticalT` finds them by itself. */
export type TextKey = Exclude<Key, `${string}__academic`>;
/** Of those, the ones that read alike in every centre. Only `useVerticalT` takes the others. */
export type PlainKey = Exclude<TextKey, Varied<Key>>;
type Paths<T> = {
  [K in keyof T & string]: T[K] extends string ? K : `${K}.${Paths<T[K]>}`;
}[keyof T & string];

export type TextParams = Record<string, string | number>;

type Table = { readonly [name: string]: string | Table };
const english: Table[] = [en, enFallback];
const TABLES: Record<Language, Table[]> = { en: english, ar: [ar, arFallback, ...english] };

/** The text in that language, else the English one, else the key itself. */
export function translate(language: Language, key: string, params?: TextParams): string {
  const text = findText(language, key);
  return text === undefined ? key : interpolate(text, params);
}

/** The same in the words of a university teacher's centre, where they differ. */
export function translateAcademic(language: Language, key: string, params?: TextParams) {
  const academic = `${key}__academic`;
  return translate(language, isTextKey(academic) ? academic : key, params);
}

/** The text as that language's own namespaces have it, with nothing to fall back on. */
export const findOwnText = (language: Language, key: string) =>
  lookupTranslation(language === 'ar' ? ar : en, key);

/** For keys that are put together while the application runs: `isTextKey(key) ? t(key) : …`. */
export const isTextKey = <K extends string>(key: K): key is K & TextKey => findText('en', key) !== undefined;

function findText(language: Language, key: string) {
  for (const table of TABLES[language]) {
    const text = lookupTranslation(table, key);
    if (text !== undefined) return text;
  }
}

/** A name may hold dots itself (`student.create` in `activity.action`): the deepest record that has it wins. */
function lookupTranslation(table: Table, key: string): string | undefined {
  const dot = key.indexOf('.');
  const inner = dot > 0 ? table[key.slice(0, dot)] : undefined;
  const text = typeof inner === 'object' ? lookupTranslation(inner, key.slice(dot + 1)) : undefined;
  const leaf = table[key];
  return text ?? (typeof leaf === 'string' ? leaf : undefined);
}

/** Other programs store notices without the parameters of their texts: then what they have written says more. */
export const wholeOr = (stored: string | null | undefined, text: string) =>
  (PLACEHOLDER.test(text) && stored) || text;

/** `{name}`, or what stands there by its number: `{count:# seat|# seats}`. */
const PLACEHOLDER = /\{(\w+)(?::([^{}]+))?\}/;
const PLACEHOLDERS = new RegExp(PLACEHOLDER, 'g');

export function interpolate(text: string, params?: TextParams) {
  if (!params) return text;
  return text.replace(PLACEHOLDERS, (placeholder, name, forms?: string) => {
    const value = String(params[name] ?? placeholder);
    return forms ? formFor(value, forms.split('|')).replace('#', value) : value;
  });
}

/** English has a form for one and another for the rest; in Arabic, two and a few have their own between them. */
function formFor(value: string, forms: string[]) {
  const number = Number(value.replaceAll(',', ''));
  const isFew = number % 100 >= 3 && number % 100 <= 10;
  const form = number === 1 ? 0 : number === 2 ? 1 : isFew ? 2 : 3;
  return forms[form] ?? forms.at(-1) ?? '';
}
