import { addDays } from '../../common/day.ts';
import { schema } from '../../db/client.ts';
import { instantOn, type Sample } from './context.ts';
import { drawFamily, drawFirstName, drawGender, drawPhone } from './people.ts';

const NOTES = ['التواصل مع ولي الأمر بعد الساعة 5', 'الأفضل القعدة في أول صف', 'المستوى اتحسن جدًا الشهر ده'];

/** Registered during the last year. Some are siblings, and some have no phone or no email address. */
export async function addStudents({ add, rows, random, sizes, today }: Sample) {
  let family = drawFamily(random);
  const students = Array.from({ length: sizes.students }, (_, i) => {
    const isSibling = i % 14 === 1;
    if (!isSibling) family = drawFamily(random);
    // Siblings are a brother and a sister, so that they never have the same first name.
    const gender = i % 14 === 0 ? 'male' : isSibling ? 'female' : drawGender(random);
    const phone = random.chance(0.9) ? `+2${drawPhone(random)}` : null;
    const parentPhone = `+2${family.phone}`;
    return {
      fullName: `${drawFirstName(random, gender)} ${family.name}`,
      gender,
      phone,
      phoneNormalized: phone,
      parentPhone,
      parentPhoneNormalized: parentPhone,
      email: random.chance(0.85) ? family.email : null,
      grade: random.pick(rows(schema.grades)).name,
      branchId: rows(schema.branches)[random.chance(0.65) ? 0 : 1]?.id,
      notes: random.chance(0.1) ? random.pick(NOTES) : null,
      createdAt: instantOn(
        random.day(addDays(today, -365), addDays(today, -1)),
        `${random.int(10, 20)}:${random.int(10, 59)}`,
      ),
    };
  });
  await add(schema.students, students);
}
