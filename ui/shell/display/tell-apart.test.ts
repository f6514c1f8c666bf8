/*
 * Checks that `tellApart` adds enough to equal labels to part them, and no more. Fixed examples
 * pin which traits are chosen, and random ones check the rule itself against every pair of
 * entries.
 */
import { expect, test } from 'vitest';
import { fold } from '../../../common/search.ts';
import { translate } from '../../../common/texts.ts';
import type { Weekday } from '../../../db/schema/index.ts';
import { type Known, tellApart } from './tell-apart.ts';

const t = (key: string) => translate('en', key);
/**
 * Strips the invisible isolation marks, so that the expected labels can be written plainly.
 */
const labels = (...entries: [label: string, known?: Known][]) =>
  tellApart(
    entries.map(([label, known]) => ({ label, known })),
    t,
  ).map(({ label }) => label.replace(/[\u2068\u2069]/g, ''));

/**
 * The end is fixed, so two weeks differ only by day or start.
 */
const week = (day: Weekday, start_time: string): Known => ({
  scheduleJson: { days: [day], start_time, end_time: '20:00', location: '' },
});

test('entries that read alike add the traits in which they differ, and the others stay short', () => {
  const chemistry = { subject: { name: 'الكيمياء', level: 'الأول' }, teacher: 'منى' };
  // The first two differ in spelling and a trailing space but fold to the same text, so they count
  // as twins. Among the last three, the semester parts one from two, and the teacher parts those
  // two; their shared level and subject are left out.
  expect(
    labels(
      ['الأحياء', { level: 'الأول', teacher: 'منى' }],
      ['الاحياء ', { level: 'الثاني', teacher: 'منى' }],
      ['الكيمياء', { level: 'الأول', teacher: 'منى' }],
      ['مراجعة', { ...chemistry, semester: { name: 'خريف' } }],
      ['مراجعة', { ...chemistry, semester: { name: 'ربيع' } }],
      ['مراجعة', { ...chemistry, semester: { name: 'ربيع' }, teacher: 'هدى' }],
    ),
  ).toEqual([
    'الأحياء · الأول',
    'الاحياء  · الثاني',
    'الكيمياء',
    'مراجعة · خريف · منى',
    'مراجعة · ربيع · منى',
    'مراجعة · ربيع · هدى',
  ]);
  // A missing level and a null one both count as empty, so nothing parts the first two.
  expect(labels(['A'], ['A', { level: null }], ['A', { level: 'first' }])).toEqual(['A', 'A', 'A · first']);
  const physics = { name: 'Physics', courseCode: 'PHYS101' };
  const other = { ...physics, courseCode: 'PHYS151' };
  expect(labels(['Physics', physics], ['Physics', other])).toEqual([
    'Physics · PHYS101',
    'Physics · PHYS151',
  ]);
  // The teacher comes before the course code and already parts them, so the code adds nothing.
  expect(
    labels(['Sec 1', { subject: physics, teacher: 'منى' }], ['Sec 1', { subject: other, teacher: 'هدى' }]),
  ).toEqual(['Sec 1 · منى', 'Sec 1 · هدى']);
  const [dokki, giza] = ['Dokki', 'Giza'].map(name => ({ branch: { name } }));
  expect(
    labels(['A', { ...dokki, ...week('Sunday', '16:00') }], ['A', { ...giza, ...week('Monday', '16:00') }]),
  ).toEqual(['A · Dokki', 'A · Giza']);
  // Branch and weekday are equal here, which leaves the hours.
  expect(
    labels(['A', { ...dokki, ...week('Sunday', '16:00') }], ['A', { ...dokki, ...week('Sunday', '18:00') }]),
  ).toEqual(['A · 16:00–20:00', 'A · 18:00–20:00']);
});

test('whatever the entries are, two read alike only if people know nothing that parts them', () => {
  const draw = <T>(...choices: T[]) => choices[Math.floor(Math.random() * choices.length)] as T;
  // Two labels and 24 combinations of traits let both twins and exact duplicates come up among six
  // entries.
  for (let round = 0; round < 300; round++) {
    const entries = Array.from({ length: 6 }, () => ({
      label: draw('a', 'b'),
      known: {
        branch: draw({ name: 'Dokki' }, { name: 'Giza' }, null),
        teacher: draw('Mona', 'Hoda'),
        ...week(draw('Sunday', 'Monday'), draw('16:00', '18:00')),
      },
    }));
    const told = tellApart(entries, t);
    for (const [i, one] of entries.entries()) {
      for (const [j, other] of entries.entries()) {
        const same = JSON.stringify(one) === JSON.stringify(other);
        // Compares folded labels, as the grouping does. The entries are the failure message, since
        // a random round can't be repeated.
        expect(fold(told[i]?.label ?? '') === fold(told[j]?.label ?? ''), JSON.stringify(entries)).toBe(same);
      }
    }
  }
});
