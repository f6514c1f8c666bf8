import { readFileSync } from 'node:fs';
import { basename } from 'node:path';
import { parseSync, Visitor } from 'vite';
import { describe, expect, test } from 'vitest';
import * as arIndex from '../locales/ar/index.ts';
import * as enIndex from '../locales/en/index.ts';
import { projectFiles } from './support/project-files.ts';

type Texts = Record<string, string>;
const read = (file: string) => readFileSync(file, 'utf8');

/** Every text of a language, keyed by its full path. */
function readTexts(language: string): Texts {
  const texts: Texts = {};
  const collect = (value: object | string, key: string) => {
    if (typeof value === 'string') texts[key] = value;
    else for (const [name, inner] of Object.entries(value)) collect(inner, `${key}.${name}`);
  };
  for (const file of projectFiles(`locales/${language}/*.json`)) {
    collect(JSON.parse(read(file)), basename(file, '.json'));
  }
  return texts;
}

const en = readTexts('en');
const ar = readTexts('ar');
const placeholders = (text = '') => [...new Set(text.match(/\{.*?\}/g))].sort();

describe('text tables', () => {
  test('hold the same keys in both languages', () => {
    expect(Object.keys(ar).sort()).toEqual(Object.keys(en).sort());
  });

  test('are all listed in the index of their language', () => {
    const namespaces = projectFiles('locales/en/[!_]*.json').map(file => basename(file, '.json'));
    expect(Object.keys(enIndex).sort()).toEqual(namespaces.sort());
    expect(Object.keys(arIndex).sort()).toEqual(namespaces);
  });

  test('take the same placeholders in both languages', () => {
    const differing = Object.keys(en).filter(
      key => placeholders(en[key]).join() !== placeholders(ar[key]).join(),
    );
    expect(differing).toEqual([]);
  });

  test('have a plain text beside every academic one', () => {
    const alone = Object.keys(en).filter(
      key => key.endsWith('__academic') && !(key.replace(/__academic$/, '') in en),
    );
    expect(alone).toEqual([]);
  });
});

const SCREENS = projectFiles('ui/**/*.{ts,tsx}').filter(file => !/^ui\/gallery|\.test\./.test(file));

test('no digits but 0 to 9 are written anywhere', () => {
  const files = [...SCREENS, ...projectFiles('locales/*/*.json')];
  // The example of pasted questions uses Arabic digits on purpose.
  const written = (file: string) => read(file).replace(/\\n[ab]\) [\u0663\u0664]/g, '');
  expect(files.filter(file => /[\u0660-\u0669\u06F0-\u06F9]/.test(written(file)))).toEqual([]);
});

// Words that are data, such as the headings that an import knows, are in JSON files beside the code.
test('screens take every visible text from the tables', () => {
  // Screens before a language is chosen or without `t`, and the names of countries.
  const ownTexts = /FirstRunSetup|DesktopOnlyPage|phone\.ts/;
  const written = SCREENS.filter(file => !ownTexts.test(file)).flatMap(file =>
    visibleTexts(file).map(text => `${file}: ${text}`),
  );
  expect(written).toEqual([]);
});

const SPOKEN = ['alt', 'aria-label', 'description', 'hint', 'label', 'placeholder', 'subtitle', 'title'];
/** Texts that are the same in both languages. */
const SAME_EVERYWHERE = /^(Morvelo( Pro)?|Close|Dismiss|CSV|⌘K|\S+[@.]example\.com|\+\d+x+|instance\d+)$/;

/** Texts between tags and in attributes that people read or hear, and Arabic letters anywhere. */
function visibleTexts(file: string) {
  const found: string[] = [];
  const check = (text: string, letters: RegExp) => {
    const trimmed = text.trim();
    if (letters.test(trimmed) && !SAME_EVERYWHERE.test(trimmed)) found.push(trimmed);
  };
  new Visitor({
    JSXText: ({ value }) => check(value, /\p{L}/u),
    JSXAttribute({ name, value }) {
      if (value?.type !== 'Literal' || !SPOKEN.includes(String(name.name))) return;
      check(String(value.value), /\p{L}/u);
    },
    Literal: ({ value }) => check(String(value), /\p{Script=Arabic}/u),
  }).visit(parseSync(file, read(file)).program);
  return found;
}
