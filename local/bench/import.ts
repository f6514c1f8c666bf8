import { type Measure, time } from './measure.ts';

const ROWS = 2000;

/** Every hundredth row is refused: it has no name, or repeats the row above. */
export const importStudents: Measure = async ground => {
  const host = await ground.startHost();
  await host.signIn('admin@alpha.test');
  const student = (n: number) => ({
    full_name: `طالب رقم ${n}`,
    phone: `010${10_000_000 + n}`,
    parent_phone: `012${20_000_000 + n}`,
  });
  const rows = Array.from({ length: ROWS }, (_, n) => {
    if (n % 100 !== 50) return student(n);
    return n % 200 === 50 ? { full_name: '' } : student(n - 1);
  });

  ground.database.delay(50);
  let outcome = '';
  const importMs = await time(async () => {
    const { successCount, failures } = await host.api.bulkImport.students({ rows });
    outcome = `${successCount} students in, ${failures.length} rows refused`;
  });
  return { figures: { importMs }, lines: [`import, ${outcome}, 50 ms away: ${importMs} ms (aim 5000)`] };
};
