/*
 * Checks how typed numbers, times and days are read, with Arabic digits, letters and marks among
 * the samples. Tables of single cases pin down the readings that are easy to confuse, and loops
 * over random samples check rules that hold for a whole range of values. The number and time
 * parsers get text and, where it matters, the values around it, such as the old time or the start.
 * Days without a year depend on the current date, so that table sets the clock, which is put back
 * after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { addDays } from '../../../../common/day.ts';
import { minutesToTime, timeToMinutes } from '../../../../common/schedule.ts';
import { createRandom } from '../../../../local/sample/random.ts';
import { endAlong, otherHalf, parseNumber, parseTime, parseTypedDay, readNumber, stepTime } from './typed.ts';

// Null means that the number is unfinished, undefined that the text is refused; `toBe` keeps the
// two apart. A lone comma separates thousands only before exactly three digits: 1,250 is 1250 but
// 12,5 is 12.5. After a single 0 it is a point even then, so 0,125 stays below 1.
test.each([
  ['1,250.5', 1250.5],
  ['1,250', 1250],
  ['12,5', 12.5],
  ['0,125', 0.125],
  ['١٬٢٥٠٫٥', 1250.5],
  ['-3.', -3],
  ['120-', -120],
  ['١٢٠٫٥− جنيه', -120.5],
  ['5-10', undefined],
  ['-', null],
  ['.', null],
  ['1.2.3', undefined],
  ['1e3', undefined],
  ['95 100', undefined], // two cells
  ['64ز50', 64.5],
  ['١٢و٥', 12.5],
  ['+50', 50],
  ['EGP 1,250.00', 1250],
  ['110.00 جنيه', 110],
  ['250 ج', 250],
  ['\u061C-\u200F١٬٢٥٠٫٥٠ ج.م.\u200F', -1250.5],
  ['5 دقايق', undefined],
  ['جنيه', undefined],
])('%s is the amount %s', (text, number) => expect(parseNumber(text, { unit: 'egp' })).toBe(number));

// Nothing is known around the time here, so a text with two meanings goes to the afternoon if its
// morning time is before 09:00: 5 becomes 17:00, while 9 stays 09:00. A leading 0 or a mark for
// the half of the day leaves one meaning. With such a mark, an hour above 12 is refused.
test.each([
  ['9', '09:00'],
  ['16', '16:00'],
  ['930', '09:30'],
  ['١٦٣٠', '16:30'],
  ['16.30', '16:30'],
  ['4:30 م', '16:30'],
  ['12am', '00:00'],
  ['12 pm', '12:00'],
  ['2:15 PM', '14:15'],
  ['2:15 مساءً', '14:15'],
  ['٢:١٥ مساءا', '14:15'],
  ['9:30 صباحًا', '09:30'],
  ['4:30\u202fp.m.', '16:30'],
  ['16:30 م', null],
  ['بعد العصر', null],
  ['24:00', null],
  ['9:60', null],
  ['', null],
  ['5', '17:00'],
  ['530', '17:30'],
  ['5ز30', '17:30'],
  ['05', '05:00'],
  ['5 ص', '05:00'],
  ['5:30 am', '05:30'],
])('%s is the time %s', (text, time) => expect(parseTime(text)).toBe(time));

// 16:05 lies between two quarters, so a step goes to the next boundary on either side, not 15
// minutes away.
test('times step to whole quarters, round the clock', () => {
  expect([stepTime('16:05', 1), stepTime('16:05', -1), stepTime('00:00', -1)]).toEqual([
    '16:15',
    '16:00',
    '23:45',
  ]);
});

// A start outweighs the old value: 8 after a start at 07:00 is 08:00, even over 20:00. If neither
// half is after the start, the old value decides again. With `isExtended`, the old end counts
// first, so 9:30 over 21:00 is 21:30 although 09:30 is also after the start.
test.each([
  ['7', { over: '18:00' }, '19:00'],
  ['8:30', { over: '20:00' }, '20:30'],
  ['7', { over: '09:00' }, '07:00'],
  ['9', { over: '16:00' }, '21:00'],
  ['10', { over: '18:00' }, '10:00'],
  ['4', { over: '09:00' }, '16:00'],
  ['07', { over: '18:00' }, '07:00'],
  ['7 ص', { over: '18:00' }, '07:00'],
  ['7', {}, '19:00'],
  ['8', {}, '20:00'],
  ['9', {}, '09:00'],
  ['12', {}, '12:00'],
  ['9', { start: '17:00', over: '11:00' }, '21:00'],
  ['10', { start: '20:00' }, '22:00'],
  ['1', { start: '11:00', over: '13:00' }, '13:00'],
  ['8', { start: '07:00', over: '20:00' }, '08:00'],
  ['7', { start: '20:00', over: '21:00' }, '19:00'], // the start is about to change
  ['11:30', { start: '10:00', over: '20:00' }, '11:30'], // the lesson has just been moved to the morning
  ['9:30', { isExtended: true, start: '09:00', over: '21:00' }, '21:30'],
  ['9:30 am', { isExtended: true, start: '09:00', over: '21:00' }, '09:30'],
  ['10', { isExtended: true, start: '09:00', over: '11:00' }, '10:00'],
  ['10', { isExtended: true, start: '09:00' }, '10:00'],
  ['9', { isExtended: true, start: '17:00', over: '11:00' }, '21:00'],
  ['11:59', { isExtended: true, over: '21:00' }, '23:59'],
  ['5', { isExtended: true, over: '09:00' }, '17:00'],
])('%s is most likely meant for %j as %s', (text, around, time) =>
  expect(parseTime(text, around)).toBe(time),
);

// The length is kept only if the end is after the start: 20:00–22:00 lasts 120 minutes, so 08:00
// gives 10:00. An empty start or end leaves the end as it is.
test.each([
  ['20:00', '22:00', '08:00', '10:00'],
  ['20:00', '12:00', '08:00', '12:00'], // typed as 8 and 12
  ['20:00', '', '08:00', ''],
  ['16:00', '18:00', '17:30', '19:30'],
  ['', '18:00', '17:00', '18:00'],
])(
  'where the start goes from %s, with an end at "%s", to %s, the end is "%s"',
  (start, end, newStart, then) => expect(endAlong(start, end, newStart)).toBe(then),
);

test('a time that is typed as it is shown stays, and no lesson is moved by half a day unless it says so', () => {
  const random = createRandom('times');
  const draw = (from: number, to: number) => minutesToTime(random.int(from * 4, to * 4) * 15);
  for (let round = 0; round < 500; round++) {
    const over = draw(7, 22);
    // Most times in this form have one meaning. From 10:00 to 12:59 there are two: 12:30 can be
    // 00:30 or 12:30, and the later one wins because 00:30 is before 09:00.
    expect(parseTime(over, { over }), over).toBe(over);
    const start = draw(7, 21);
    // Starting at the next full hour keeps the end after the start: 20:45 is followed by 21:00 at
    // the earliest.
    const end = draw(Number(start.slice(0, 2)) + 1, 22);
    expect(parseTime(end, { start, over: end }), `${start}–${end}`).toBe(end);
    expect(parseTime(end, { start, isExtended: true, over: end }), `${start}–${end}`).toBe(end);

    // A lesson is mostly moved by less than five hours. From 7 to 9, both halves of the day are usual.
    const near = draw(7, 22);
    const isNear = Math.abs(timeToMinutes(near) - timeToMinutes(over)) < 5 * 60;
    // The time as people say it, without the half of the day: 16:30 becomes 4:30, and 12:15 stays
    // 12:15 because the remainder 0 is replaced by 12. There must be no leading 0, which would
    // settle on the morning.
    const asSaid = `${Number(near.slice(0, 2)) % 12 || 12}:${near.slice(3)}`;
    if (isNear && /^[789]:/.test(asSaid))
      expect(parseTime(asSaid, { over }), `${asSaid} over ${over}`).toBe(near);
    // `start` was drawn independently of `near`, so either half can be right; only the hour and
    // minute must survive.
    expect([near, otherHalf(near)]).toContain(parseTime(asSaid, { over, start }));
  }
});

// The second column is the nearest day, the third the nearest from today on. 15/10 was 73 days ago
// and comes again in 292, so the columns differ. 27/12 is today, which still counts as to come.
test.each([
  ['15102026', '2026-10-15', '2026-10-15'],
  ['15ظ10ظ2026', '2026-10-15', '2026-10-15'],
  ['15/10', '2026-10-15', '2027-10-15'],
  ['15 اكتوبر', '2026-10-15', '2027-10-15'],
  ['٥/١', '2027-01-05', '2027-01-05'],
  ['27/12', '2026-12-27', '2026-12-27'],
  ['31/2', null, null],
  ['15', null, null],
])('two days after Christmas %s is the day %s, and %s for what is to come', (text, nearest, next) => {
  vi.setSystemTime('2026-12-27T12:00');
  expect([parseTypedDay(text), parseTypedDay(text, true)]).toEqual([nearest, next]);
});
// Runs after each test here, also those above. Without it, the fixed date would stay for the tests
// that follow.
afterEach(() => {
  vi.useRealTimers();
});

const LEAD = { held: true, min: 15, max: 240 };
const MARKS = { held: true, min: 1, empty: 1 };
// With `held`, a number is moved into the range, but an unfinished or unreadable text is still
// refused. A minus behind the number counts only where negative numbers are allowed: 50- is -50
// without a minimum and unread with a minimum of 0.
test.each([
  ['٢٠٠', { min: 1, max: 200 }, 200],
  ['201', { min: 1, max: 200 }, 'between'],
  ['0', { min: 1 }, 'at_least'],
  ['-', {}, 'unfinished'],
  ['50-', {}, -50],
  ['50-', { held: true, min: 0 }, 'unread'],
  ['2.5', {}, 'whole'],
  ['٢٫٥', { decimals: 2 }, 2.5],
  ['2.555', { decimals: 2 }, 'decimals'],
  ['', { min: 1 }, null],
  ['5', LEAD, 15],
  ['', LEAD, null],
  ['-', LEAD, 'unfinished'],
  ['12.7', MARKS, 12],
  ['', MARKS, 1],
  ['0', { ...LEAD, empty: 30 }, 30],
])('%j in a field with %j means %j', (text, rules, meaning) => {
  // A refusal is compared by the last part of its text key, such as "between".
  const reading = readNumber(text, rules);
  expect('value' in reading ? reading.value : reading.refusal.key.split('.').pop()).toBe(meaning);
});

/**
 * Each run draws other samples, so the loops below pass the text to `expect` as its message: it
 * shows which one failed.
 */
const oneOf = <T>(...choices: T[]) => choices[Math.floor(Math.random() * choices.length)] as T;
const inSomeDigits = (text: string) => {
  const zero = oneOf(0x30, 0x660, 0x6f0);
  return text.replace(/\d/g, digit => String.fromCharCode(zero + Number(digit)));
};

test('an amount is the same on every keyboard, with its currency and without', () => {
  for (let round = 0; round < 500; round++) {
    const piastres = Math.floor(Math.random() * 10 ** oneOf(3, 5, 8));
    const [pounds = '', rest = ''] = (piastres / 100).toFixed(2).split('.');
    const [group, point] = oneOf(
      ['', '.'],
      ['', ','],
      ['', 'ز'],
      ['', 'و'],
      [',', '.'],
      ['٬', '٫'],
      ['و', 'ز'],
    );
    // Groups are counted from the end, so 250000 becomes 250,000. The digits are replaced last,
    // since `\d` matches only 0 to 9. Two decimals are always written, so a comma used as the
    // point isn't taken for a thousands mark.
    const number = inSomeDigits(`${pounds.replace(/\B(?=(\d{3})+$)/g, group)}${point}${rest}`);
    const text = oneOf(number, `${number} جنيه`, `${number}ج.م`, `EGP ${number}`, ` ${number} L.E. `);
    expect(parseNumber(text, { unit: 'egp' }), text).toBe(piastres / 100);
  }
});

test('a day is the same however it is written', () => {
  for (let round = 0; round < 500; round++) {
    const day = addDays('2020-01-01', Math.floor(Math.random() * 5000));
    const [year, month, date] = day.split('-');
    const mark = oneOf('/', '-', '.', ' ', 'ظ', '');
    const text = inSomeDigits([date, month, oneOf(year, year?.slice(2))].join(mark));
    expect(parseTypedDay(text), text).toBe(day);
  }
});
