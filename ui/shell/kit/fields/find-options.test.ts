import { expect, test } from 'vitest';
import { createRandom } from '../../../../local/sample/random.ts';
import { tellApart } from '../../display/tell-apart.ts';
import { clearlyMeant, findOptions } from './find-options.ts';
import type { SearchOption } from './option-list.tsx';

const TERM = 'ترم أول 2026';
const groupNamed = (label: string): SearchOption => ({
  value: label,
  label,
  known: { semester: TERM },
  figures: '0/25',
  hint: 'منى سمير',
});
const GROUPS = ['فيزياء 1', 'فيزياء 16', 'فيزياء 6', 'فيزياء 9', 'أولى ثانوي لغات', 'أولى ثانوي'].map(
  groupNamed,
);
const labelsOf = (found: readonly SearchOption[]) => found.map(({ label }) => label);

test.each([
  ['فيزياء 6', ['فيزياء 6', 'فيزياء 16', 'فيزياء 1', 'فيزياء 9']], // the last two match by their year, 2026
  ['٦ فيز', ['فيزياء 6', 'فيزياء 16', 'فيزياء 1', 'فيزياء 9']],
  ['اولي ثانوى', ['أولى ثانوي', 'أولى ثانوي لغات']],
  ['لغات', ['أولى ثانوي لغات']],
  ['ثانوي', ['أولى ثانوي لغات', 'أولى ثانوي']],
  ['1', ['فيزياء 1', 'فيزياء 16']],
  ['25', []],
  ['2026', labelsOf(GROUPS)],
  ['فيزياء سمير', labelsOf(GROUPS.slice(0, 4))],
])('%s finds, the best first: %j', (search, labels) => {
  expect(labelsOf(findOptions(GROUPS, search))).toEqual(labels);
});

test('options are also found by details that aren’t shown, after those found by name', () => {
  const groups = [
    { value: 'a', label: 'Saturday', known: { subject: 'Physics' } },
    { value: 'b', label: 'Advanced physics' },
    { value: 'c', label: 'Physics 2' },
    { value: 'd', label: 'Sunday', known: { subject: 'Chemistry' } },
    { value: 'e', label: 'Monday', hint: 'Physics laboratory' },
  ];
  expect(labelsOf(findOptions(groups, 'physics'))).toEqual([
    'Physics 2',
    'Advanced physics',
    'Monday',
    'Saturday',
  ]);
});

test('a group whose term is over comes after all others that are found by their names, even if its own is typed', () => {
  const ended = { value: 'over', label: 'فيزياء · الترم خلص', last: true };
  const running = ['سبت فيزياء', 'فيزياء2'].map(groupNamed);
  const found = findOptions([...running, ended], 'فيزياء');
  expect(labelsOf(found)).toEqual(['فيزياء2', 'سبت فيزياء', ended.label]);
  expect(clearlyMeant(found, 'فيزياء')).toBeUndefined();
  const byYear = groupNamed('فيزياء 1');
  expect(findOptions([byYear, { ...ended, label: 'فيزياء 2 · الترم خلص' }], 'فيزياء 2').at(-1)).toBe(byYear);
});

test.each([
  ['علوم ٢', undefined],
  ['علوم 2 تانيه', 'b'],
  ['علوم 20', 'c'],
  ['علوم', undefined],
  ['أحياء', 'd'],
  ['كيميا', undefined],
])('%s leaves no doubt about: %s', (search, meant) => {
  const options = tellApart([
    { value: 'a', label: 'علوم 2', known: { level: 'أولى' } },
    { value: 'b', label: 'علوم 2', known: { level: 'تانية' } },
    { value: 'c', label: 'علوم 20', known: { level: 'أولى' } },
    { value: 'd', label: 'أحياء' },
    { value: 'e', label: 'أحياء لغات' },
    { value: 'f', label: 'كيميا', disabled: true },
    { value: 'g', label: 'كيميا لغات' },
  ]);
  expect(clearlyMeant(findOptions(options, search), search)?.value).toBe(meant);
});

test('among any names, the one that is typed comes first, as people spell it, and then those that begin so', () => {
  const random = createRandom('options');
  const WORDS = ['أحمد', 'علي', 'عبد الرحمن', 'هبة', 'فيزياء', 'أولى', 'ثانوي', 'لغات', '1', '2', '12', '26'];
  const respell = (name: string) =>
    name
      .replace(/[أى]/g, letter => random.pick([letter, letter === 'أ' ? 'ا' : 'ي']))
      .replace(/\d/g, digit => random.pick([digit, String.fromCharCode(0x660 + Number(digit))]));
  for (let round = 0; round < 300; round++) {
    const names = new Set(
      Array.from({ length: 30 }, () => random.shuffle(WORDS).slice(0, random.int(1, 3)).join(' ')),
    );
    const options = [...names].map(groupNamed);
    const name = random.pick([...names]);
    const search = respell(name);
    const found = findOptions(options, search);
    expect([found[0]?.label, clearlyMeant(found, search)?.label], search).toEqual([name, name]);
    const beginSo = [...names].filter(other => other.startsWith(name));
    expect(new Set(labelsOf(found.slice(0, beginSo.length))), search).toEqual(new Set(beginSo));
    const words = /^[\d ]+$/.test(name) ? [name] : name.split(' '); // a number with blanks is one number
    const holders = [...names].filter(other => words.every(word => other.includes(word)));
    expect(labelsOf(found), search).toEqual(expect.arrayContaining(holders));
  }
});
