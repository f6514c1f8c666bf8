import { expect, test } from 'vitest';
import { createRandom } from '../../../local/sample/random.ts';
import { startCentre } from '../../../tests/support/centre.ts';

const { api, make, query } = await startCentre();

test('whichever way a child comes, and whichever parent gives a phone, he has one record and one seat', async () => {
  const random = createRandom('one child');
  const group = await make.group({ capacity: 100 });
  const spellings = [
    ['أحمد', 'احمد'],
    ['عبد الرحمن', 'عبدالرحمن'],
    ['منى', 'مني'],
  ];
  const families = Array.from({ length: 8 }, (_, n) => ({
    // Cousins have the same grandfather.
    names: `${random.pick(['سامي', 'عادل'])} ${['فؤاد', 'نبيل', 'حسن', 'رضا'][n % 4]}`,
    phones: [`0101111${1000 + n}`, `0122222${1000 + n}`],
  }));
  const children = families.flatMap((family, n) =>
    spellings.map((first, i) => ({
      id: `${n} ${i}`,
      first,
      family,
      grade: n < 4 ? 'أولى ثانوي' : 'تالتة ثانوي',
    })),
  );
  const say = ({ first, family }: (typeof children)[number]) => ({
    name: `${random.pick(first)} ${family.names}${random.chance(0.3) ? ' علي' : ''}`,
    phone: random.pick(family.phones),
  });
  /** The children of the students' records, by the records' ids. */
  const records = new Map<string, string>();
  const seated = new Set<string>();

  async function importList() {
    const listed = random.shuffle(children).slice(0, 6);
    const rows = listed.map(child => {
      const { name, phone } = say(child);
      return { full_name: name, parent_phone: phone, grade: child.grade };
    });
    const found = (await api.bulkImport.recognize({ method: 'students', rows })).rows;
    const isNew = found.map(({ people, repeats }) => !people?.length && repeats === undefined);
    await api.bulkImport.students({ rows: rows.filter((_, i) => isNew[i]) });
    for (const [i, { id }] of listed.entries()) {
      if (!isNew[i]) continue;
      const [stored] = await query('select id from students where full_name = $1 and parent_phone = $2', [
        rows[i]?.full_name,
        rows[i]?.parent_phone,
      ]);
      records.set(stored.id, id);
    }
  }

  async function book() {
    const child = random.pick(children);
    const { name: studentName, phone: parentPhone } = say(child);
    const wish = { studentName, parentPhone, studentGrade: child.grade, requestedGroupId: group.id };
    const { id } = await api.bookingRequests.create(wish);
    const approve = (whom: string) => api.bookingRequests.approve(id, null, { child: whom });
    const { studentId } = await approve('ask').catch(({ details }) => {
      const his = details.find((one: { id: string }) => records.get(one.id) === child.id);
      return approve(his?.id ?? 'new');
    });
    records.set(studentId, child.id);
    seated.add(child.id);
    await query('delete from booking_requests');
  }

  for (let step = 0; step < 60; step++) {
    await (random.chance(0.2) ? importList() : book());
    const [{ students, seats }] = await query(`select (select count(*)::int from students) students,
      (select count(*)::int from subscriptions where status = 'active') seats`);
    expect({ students, seats }).toEqual({ students: new Set(records.values()).size, seats: seated.size });
  }
});
