import { expect, test } from 'vitest';
import { addDays } from '../../../common/day.ts';
import { round2 } from '../../../common/money.ts';
import { createRandom } from '../../../local/sample/random.ts';
import { startCentre } from '../../../tests/support/centre.ts';

const { ground, api, make, query } = await startCentre();
const { commissions, groups, students, subscriptions, teachers } = api;
const DECEMBER = { periodStart: '2026-12-01', periodEnd: '2026-12-31' };

/** The database stamps the trail, and its clock goes with the centre's. */
async function setDay(day: string) {
  await ground.setClock(`${day}T10:00Z`);
  const ahead = Date.parse(`${day}T10:00Z`) - Date.now();
  await query(`
    create or replace function stamp() returns trigger language plpgsql as
      'begin new.created_at := new.created_at + interval ''${ahead} milliseconds''; return new; end';
    create or replace trigger stamp before insert on teacher_commission_audit
      for each row execute function stamp()`);
}

/** A teacher at 10 percent of a fee of 500: 50 pounds a student. */
async function teach(name: string, students: number) {
  const { id: teacherId } = await make.teacher({ name, commissionType: 'percent', commission: '10' });
  const { id: groupId } = await make.group({ teacherId, monthlyFeeEgp: 500 });
  for (let n = 0; n < students; n++) await make.enrolment({ groupId, startDate: '2026-11-01' });
  return { teacherId, groupId };
}

const payments = async () =>
  Object.fromEntries(
    (await commissions.listPayments(DECEMBER)).map(payment => [payment.teacherName, payment]),
  );
const change = async (name: string, patch: { paid?: boolean; adjustment?: number }) =>
  commissions.updateEntry({ id: (await payments())[name]?.id ?? '', patch });

test('a month that was settled and paid early owes the rest, and a recount of one paid in full owes nothing', async () => {
  const [mona, omar] = [await teach('Mona', 4), await teach('Omar', 1)];
  const standing = async () =>
    Object.values(await payments()).map(({ teacherName, handedOver, due, netAmount }) => [
      teacherName,
      handedOver,
      due,
      netAmount,
    ]);
  await setDay('2026-12-27');
  await commissions.settle(DECEMBER);
  await change('Mona', { paid: true });
  await make.enrolment({ groupId: mona.groupId, startDate: '2026-12-28' });

  await setDay('2027-01-01');
  await change('Omar', { paid: true }); // for what was settled in December
  await make.enrolment({ groupId: omar.groupId, startDate: '2026-12-28' });
  await commissions.settle(DECEMBER);
  expect(await standing()).toEqual([
    ['Mona', 200, 250, 250],
    ['Omar', 50, 100, 100],
  ]);
  expect(await commissions.listSummary(DECEMBER)).toMatchObject({ paidTotal: 250, unpaidTotal: 100 });
  await change('Mona', { paid: true });
  await change('Omar', { paid: true });

  await groups.update(mona.groupId, { teacherId: omar.teacherId });
  await commissions.settle(DECEMBER);
  await change('Omar', { adjustment: 20 });
  expect(await standing()).toEqual([
    ['Mona', 250, 250, 0],
    ['Omar', 100, 120, 370],
  ]);
  await change('Omar', { paid: true });
  expect(await standing()).toContainEqual(['Omar', 120, 120, 370]);
  const [last] = await commissions.listAudit({ ...DECEMBER, teacherId: omar.teacherId });
  expect(last).toMatchObject({ action: 'paid', beforeValue: 100, afterValue: 120 });
  await change('Omar', { paid: false });
  const [undone] = await commissions.listAudit({ ...DECEMBER, teacherId: omar.teacherId });
  expect(undone).toMatchObject({ action: 'unpaid', beforeValue: 120 });
});

interface Book {
  id: string;
  computed: number;
  /** Settled after the period's end. */
  isWhole: boolean;
  adjustment: number;
  /** What the teacher got, and the state that it was for. */
  purse?: { sum: number; computed: number; adjustment: number; isFinal: boolean };
}

function dueOf({ computed, adjustment, purse }: Book) {
  if (!purse) return round2(computed + adjustment);
  const earnedSince = purse.isFinal ? 0 : Math.max(0, computed - purse.computed);
  return round2(purse.sum + earnedSince + adjustment - purse.adjustment);
}

test('whatever is settled, paid, taken back and changed in between, paid is what was handed over', async () => {
  await query('truncate teachers, teacher_commission_audit cascade');
  const random = createRandom('December');
  const taught = { Mona: await teach('Mona', 3), Omar: await teach('Omar', 2), Reda: await teach('Reda', 1) };
  const names = Object.keys(taught) as (keyof typeof taught)[];
  /** Of the entries that there are. */
  const books = new Map<string, Book>();
  let day = 20;

  const hands = {
    async settle() {
      const isWhole = day > 31;
      const { results } = await commissions.settle(DECEMBER);
      for (const { entryId: id, teacherName = '', computedAmount: computed } of results) {
        const { adjustment = 0, purse } = books.get(teacherName) ?? {};
        if (purse && isWhole && computed <= purse.computed) purse.isFinal = true;
        books.set(teacherName, { id, computed, isWhole, adjustment, purse });
      }
    },
    async pay(name) {
      const book = books.get(name);
      if (!book) return;
      await change(name, { paid: true });
      const sum = dueOf(book);
      if (!book.purse || sum > book.purse.sum) book.purse = { ...book, sum, isFinal: book.isWhole };
    },
    async takeBack(name) {
      const book = books.get(name);
      if (!book) return;
      await change(name, { paid: false });
      book.purse = undefined;
    },
    async adjust(name) {
      const book = books.get(name);
      if (!book) return;
      book.adjustment = random.int(-5, 5) * 10;
      await change(name, { adjustment: book.adjustment });
    },
    async deleteEntry(name) {
      const book = books.get(name);
      if (book && random.chance(0.3)) {
        await commissions.deleteEntry(book.id);
        books.delete(name);
      }
    },
    enrol: name => make.enrolment({ groupId: taught[name].groupId, startDate: '2026-12-05' }),
    async move(name) {
      const [student] = await subscriptions.listByGroup(taught[name].groupId);
      const targetGroupId = taught[random.pick(names)].groupId;
      if (student?.status === 'active' && targetGroupId !== student.groupId)
        await subscriptions.transfer({ subscriptionId: student.id, targetGroupId });
    },
    async deleteStudent(name) {
      const [student] = await subscriptions.listByGroup(taught[name].groupId);
      if (student) await students.delete(student.studentId);
    },
    changeFee: name => groups.update(taught[name].groupId, { monthlyFeeEgp: 100 * random.int(3, 9) }),
    changeTerms: name =>
      teachers.update(taught[name].teacherId, {
        commissionType: random.chance(0.3) ? 'none' : 'percent',
        commission: random.int(5, 15),
      }),
    handOn: name => groups.update(taught[name].groupId, { teacherId: taught[random.pick(names)].teacherId }),
    sleep() {
      day += random.int(1, 4);
      return setDay(addDays('2026-12-01', day - 1));
    },
  } satisfies Record<string, (name: keyof typeof taught) => Promise<unknown>>;

  await setDay('2026-12-20');
  await hands.settle();
  const done: string[] = [];
  for (let step = 0; step < 120; step++) {
    const hand = random.pick(Object.keys(hands) as (keyof typeof hands)[]);
    const name = random.pick(names);
    await hands[hand](name);
    done.push(`${day}: ${hand} ${name}`);

    const standing = Object.values(await payments()).map(one => [one.teacherName, one.handedOver, one.due]);
    const expected = names.flatMap(who => {
      const book = books.get(who);
      return book ? [[who, book.purse?.sum ?? null, dueOf(book)]] : [];
    });
    expect(standing, done.join('\n')).toEqual(expected);
    const paidTotal = round2([...books.values()].reduce((sum, { purse }) => sum + (purse?.sum ?? 0), 0));
    const range = { rangeStart: DECEMBER.periodStart, rangeEnd: DECEMBER.periodEnd };
    expect(await commissions.listSummary(DECEMBER)).toMatchObject({ paidTotal });
    expect(await commissions.dashboardSummary(range)).toMatchObject({ paidTotal });
  }
});
