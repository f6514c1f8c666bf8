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

test.each([
  ['among themselves in the usual order', [], ['سبت 4 (خلص)', 'سبت 4:30 (خلص)'], 'سبت 4 (خلص)'],
  ['after their namesake', ['سبت 4'], ['سبت 4', 'سبت 4 (خلص)', 'سبت 4:30 (خلص)'], 'سبت 4'],
  [
    'after others that have the words',
    ['لغات سبت 4'],
    ['لغات سبت 4', 'سبت 4 (خلص)', 'سبت 4:30 (خلص)'],
    undefined,
  ],
  ['before the rest', ['سبت 6'], ['سبت 4 (خلص)', 'سبت 4:30 (خلص)', 'سبت 6'], 'سبت 4 (خلص)'],
])('groups whose term is over are found %s', (_, running, labels, meant) => {
  const ended = ['سبت 4:30', 'سبت 4'].map(name => ({ ...groupNamed(`${name} (خلص)`), name, last: true }));
  const options = [...running.map(groupNamed), ...ended].map(option => ({ ...option, hint: 'قاعة 4' }));
  const found = findOptions(options, 'سبت 4');
  expect(labelsOf(found)).toEqual(labels);
  expect(clearlyMeant(found, 'سبت 4')?.label).toBe(meant);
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
