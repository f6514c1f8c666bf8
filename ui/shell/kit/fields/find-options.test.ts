import { expect, test } from 'vitest';
import { createRandom } from '../../../../local/sample/random.ts';
import { tellApart } from '../../display/tell-apart.ts';
import { findOptions } from './find-options.ts';

const TERM = 'ترم أول 2026';
const groupNamed = (label: string) => ({
  value: label,
  label,
  known: { semester: TERM },
  figures: '0/25',
  hint: 'منى سمير',
});
const GROUPS = ['فيزياء 1', 'فيزياء 16', 'فيزياء 6', 'فيزياء 9', 'أولى ثانوي لغات', 'أولى ثانوي'].map(
  groupNamed,
);

test.each([
  ['فيزياء 6', ['فيزياء 6', 'فيزياء 16']],
  ['٦ فيز', ['فيزياء 6', 'فيزياء 16']],
  ['اولي ثانوى', ['أولى ثانوي', 'أولى ثانوي لغات']],
  ['لغات', ['أولى ثانوي لغات']],
  ['1', ['فيزياء 1', 'فيزياء 16']],
  ['25', []],
  ['2026', GROUPS.map(({ label }) => label)],
  ['فيزياء سمير', GROUPS.slice(0, 4).map(({ label }) => label)],
])('%s finds, the best first: %j', (search, labels) => {
  expect(findOptions(GROUPS, search).options.map(({ label }) => label)).toEqual(labels);
});

test('a name that two groups share names both, whatever was added to tell them apart', () => {
  const twins = tellApart([
    { value: 'a', label: 'علوم 2', known: { level: 'أولى' } },
    { value: 'b', label: 'علوم 2', known: { level: 'تانية' } },
    { value: 'c', label: 'علوم 20', known: { level: 'أولى' } },
  ]);
  expect(findOptions(twins, 'علوم ٢').named.map(({ value }) => value)).toEqual(['a', 'b']);
  expect(findOptions(twins, 'علوم 2 تانيه').options.map(({ value }) => value)).toEqual(['b']);
});

test('among any names, the one that is typed comes first, as people spell it', () => {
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
    const { options: found, named } = findOptions(options, search);
    expect([found[0]?.label, named.map(({ label }) => label)], search).toEqual([name, [name]]);
    const holders = [...names].filter(other =>
      name.split(' ').every(word => other.split(' ').includes(word)),
    );
    expect(new Set(found.slice(0, holders.length).map(({ label }) => label)), search).toEqual(
      new Set(holders),
    );
  }
});
