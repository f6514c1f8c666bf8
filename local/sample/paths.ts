/*
 * Builds the list of page addresses, split into those for signed-in users and public ones, with
 * ids from the centre Alpha. The caller passes in the function that runs the SQL. The sample must
 * be stored before, because an id that isn't found would put `undefined` into the path. `routeOf`
 * takes the ids out again: it replaces a last segment of 20 or more characters, so a UUID goes,
 * but `academic-structure` with its 18 stays.
 */
import { ALPHA } from './index.ts';

type Query = (sql: string, params: unknown[]) => Promise<{ id: string }[]>;

/** The address of every page. For a page with one record, it is the record with the most related rows. */
export async function samplePaths(query: Query) {
  // Both arguments become part of the SQL text, so pass only fixed names as below. `rows` can be a
  // join, in which `tenant_id` must belong to just one table. Equal counts go to the smallest
  // value, which keeps the choice repeatable: for users each id counts once, so the smallest id
  // wins.
  const mostUsed = async (column: string, rows: string) => {
    const [row] = await query(
      `select ${column} as id from ${rows} where tenant_id = $1 and ${column} is not null
       group by 1 order by count(*) desc, 1 limit 1`,
      [ALPHA],
    );
    return row?.id;
  };

  return {
    signedIn: [
      '/',
      '/teachers',
      '/teachers/archive',
      `/teachers/${await mostUsed('teacher_id', 'groups')}`,
      '/subjects',
      '/subjects/archive',
      '/academic-structure',
      '/semesters',
      '/semesters/archive',
      '/groups',
      '/groups/archive',
      '/students',
      `/students/${await mostUsed('student_id', 'subscriptions')}`,
      '/memberships',
      `/memberships/${await mostUsed('tier_id', 'student_memberships')}`,
      '/schedule',
      '/attendance',
      '/attendance/archive',
      '/bookings',
      '/bookings/archive',
      '/booking-codes',
      '/booking-requests',
      '/forms',
      '/inventory',
      '/exams',
      `/exams/${await mostUsed('exam_id', 'exam_questions join exams on exams.id = exam_id')}`,
      '/question-banks',
      `/question-banks/${await mostUsed('bank_id', 'bank_questions join question_banks on question_banks.id = bank_id')}`,
      '/reports',
      '/users',
      `/users/${await mostUsed('id', '"user"')}`,
      '/profile',
      '/permissions',
      '/activity',
      '/notifications',
      '/settings',
      '/support',
    ],
    public: ['/booking', `/booking/cancel/${await mostUsed('cancel_token', 'booking_requests')}`],
  };
}

/** Replaces the id by `:id`, so that the path is the same in every run. */
export const routeOf = (path: string) => path.replace(/\/[\w-]{20,}$/, '/:id');
