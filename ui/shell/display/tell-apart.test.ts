import { expect, test } from 'vitest';
import { fold } from '../../../common/search.ts';
import { type Parts, tellApart } from './tell-apart.ts';

const labels = (...entries: [label: string, ...Parts][]) =>
  tellApart(entries.map(([label, ...apart]) => ({ label, apart }))).map(({ label }) =>
    label.replace(/[\u2068\u2069]/g, ''),
  );

test('entries that read alike add the parts in which they differ, and the others stay short', () => {
  expect(
    labels(
      ['الأحياء', 'الأول', 'خريف', 'منى'],
      ['الاحياء ', 'الثاني', 'خريف', 'منى'],
      ['الكيمياء', 'الأول', 'خريف', 'منى'],
      ['مراجعة', 'الأول', 'خريف', 'منى'],
      ['مراجعة', 'الأول', 'ربيع', 'منى'],
      ['مراجعة', 'الأول', 'ربيع', 'هدى'],
    ),
  ).toEqual([
    'الأحياء · الأول',
    'الاحياء  · الثاني',
    'الكيمياء',
    'مراجعة · خريف · منى',
    'مراجعة · ربيع · منى',
    'مراجعة · ربيع · هدى',
  ]);
  expect(labels(['A'], ['A', null], ['A', 'first'])).toEqual(['A', 'A', 'A · first']);
});

test('whatever the entries are, two read alike only if all their parts do', () => {
  const draw = (texts: string[]) => texts[Math.floor(Math.random() * texts.length)] ?? '';
  for (let round = 0; round < 300; round++) {
    const entries = Array.from({ length: 6 }, () => ({
      label: draw(['a', 'b']),
      apart: [draw(['1', '2', '']), draw(['3', '4']), draw(['5', '6'])],
    }));
    const told = tellApart(entries);
    for (const [i, one] of entries.entries()) {
      for (const [j, other] of entries.entries()) {
        const same = JSON.stringify(one) === JSON.stringify(other);
        expect(fold(told[i]?.label ?? '') === fold(told[j]?.label ?? ''), JSON.stringify(entries)).toBe(same);
      }
    }
  }
});
