/*
 * Fills the booking requests, the booking codes and the booking form. A request joins the details
 * of a person, copied from an enrolment or invented, with an outcome that suits its status. The
 * codes are made after the requests, because each request that was paid by code needs a matching
 * used code. Groups, subjects, students and subscriptions must exist already.
 */
import { addDays } from '../../common/day.ts';
import defaultForm from '../../common/default-booking-form.json' with { type: 'json' };
import { normalizePhone } from '../../common/phone.ts';
import { schema } from '../../db/client.ts';
import type { Group } from '../../db/schema/index.ts';
import { generateCancelToken } from '../../host/lib/booking/tokens.ts';
import { instantOn, type NewRow, type Sample } from './context.ts';
import { drawFamily, drawFirstName, drawGender, drawPhone } from './people.ts';
import { drawReceipt } from './receipt.ts';

type Request = NewRow<typeof schema.bookingRequests>;

/**
 * The newcomers' answers are stored under this id, and the same field is appended to the form, so
 * the two must stay in step.
 */
const SCHOOL = { id: 'field_school', type: 'text', label: 'School', labelAr: 'المدرسة', required: false };
const SCHOOLS = ['مدرسة النصر', 'الأورمان الثانوية', 'طلائع المستقبل'];
const REASONS = ['التحويل موصلش', 'الميعاد مش مناسب لولي الأمر', 'الطلب متكرر'];
/** The requests take these in turn. */
const STATUSES = [
  'pending',
  'approved',
  'pending',
  'approved',
  'rejected',
  'approved',
  'pending',
  'approved',
  'cancelled',
  'approved',
] as const;

/** The booking form, booking requests, and booking codes in every state. */
export async function addBookings(sample: Sample) {
  const { add, rows, random, sizes } = sample;
  const open = rows(schema.groups).filter(({ status }) => status === 'active');
  // Shuffled once and then emptied with pop, so that no enrolment serves two approved requests.
  const enrolled = random.shuffle(rows(schema.subscriptions).filter(({ status }) => status === 'active'));
  const photo = `data:image/png;base64,${drawReceipt(random).toString('base64')}`;

  const requests = Array.from({ length: sizes.bookingRequests }, (_, i): Request => {
    // Request 12 takes index 12 % 10 = 2, which is pending. The remainder is always a valid index,
    // so the fallback only satisfies the type checker.
    const status = STATUSES[i % STATUSES.length] ?? 'pending';
    const enrolment = status === 'approved' && enrolled.pop();
    // An approved request also falls back to a newcomer when no active enrolments are left.
    const asked = enrolment ? ofStudent(sample, enrolment) : ofNewcomer(sample, random.pick(open));
    // Requests 0, 10, 20 and so on get the picture. They all take the first status, so only
    // pending requests have one.
    const paymentProofUrl = i % 10 === 0 ? photo : null;
    return { ...asked, ...outcome(sample, status, asked.createdAt), paymentProofUrl };
  });
  await add(schema.bookingRequests, requests);
  await addCodes(sample, open, requests);
  await addForm(sample);
}

/**
 * Copies the student and group of an enrolment into a request. It keeps the enrolment's creation
 * time, so the two records agree.
 */
function ofStudent({ rows }: Sample, enrolment: typeof schema.subscriptions.$inferSelect) {
  const student = rows(schema.students).find(({ id }) => id === enrolment.studentId);
  return {
    studentName: student?.fullName ?? '',
    studentPhone: student?.phone,
    parentPhone: student?.parentPhone ?? '',
    studentGrade: student?.grade,
    studentGender: student?.gender,
    subjectId: rows(schema.groups).find(({ id }) => id === enrolment.groupId)?.subjectId,
    requestedGroupId: enrolment.groupId,
    createdAt: enrolment.createdAt,
  };
}

/**
 * Invents an applicant who fits the group: the gender follows the group unless that is mixed, and
 * the grade is the level of its subject.
 */
function ofNewcomer({ rows, random, today }: Sample, group: Group) {
  const family = drawFamily(random);
  const gender = group.gender === 'mixed' ? drawGender(random) : group.gender;
  // Hours and minutes start at 10 because the time must have two digits in each part to parse. An
  // hour that today hasn't reached yet is capped at the current time by instantOn.
  return {
    studentName: `${drawFirstName(random, gender)} ${family.name}`,
    studentPhone: random.chance(0.6) ? normalizePhone(drawPhone(random)) : null,
    parentPhone: normalizePhone(family.phone) ?? family.phone,
    parentEmail: family.email,
    studentGrade: rows(schema.subjects).find(({ id }) => id === group.subjectId)?.level,
    studentGender: gender,
    customAnswers: random.chance(0.4)
      ? { [SCHOOL.id]: { label: SCHOOL.labelAr, value: random.pick(SCHOOLS) } }
      : undefined,
    subjectId: group.subjectId,
    requestedGroupId: group.id,
    createdAt: instantOn(addDays(today, -random.int(0, 9)), `${random.int(10, 22)}:${random.int(10, 59)}`),
  };
}

/**
 * Adds the payment and review fields that go with a status. Pending requests return before any
 * review is added, and rejected ones get a reason. Approved and cancelled ones share the last
 * branch, so a cancelled request also has a confirmed payment and a cancel token.
 */
function outcome(sample: Sample, status: (typeof STATUSES)[number], at: Date): Partial<Request> {
  const { random, staff } = sample;
  const transfer = {
    status,
    locale: 'ar',
    paymentMethod: 'e_wallet',
    paymentReference: random.text('0123456789', 8),
  } as const;
  if (status === 'pending') return { ...transfer, paymentStatus: 'submitted' };

  const review = { reviewedAt: at, reviewedBy: staff.find(({ role }) => role === 'super_admin')?.id };
  if (status === 'rejected')
    return { ...transfer, ...review, paymentStatus: 'rejected', reviewNote: random.pick(REASONS) };
  // Either false, which adds nothing when spread, or fields that replace the e-wallet payment and
  // the reviewer. For that it must be spread after transfer and review.
  const byCode = random.chance(0.3) && {
    paymentMethod: 'booking_code',
    paymentReference: drawCode(sample),
    reviewedBy: null,
  };
  return {
    ...transfer,
    ...review,
    ...byCode,
    paymentStatus: 'confirmed',
    paymentConfirmedAt: at,
    cancelToken: generateCancelToken(),
  };
}

const drawCode = ({ random, today }: Sample) =>
  `BK-${today.slice(0, 4)}-${random.text('ABCDEFGHJKLMNPQRSTUVWXYZ0123456789', 8)}`;

function addCodes(sample: Sample, open: Group[], requests: Request[]) {
  const { add, random, today } = sample;
  // One code for each request that was paid by code, with the same group and creation time, so
  // that the request's reference leads to an existing code.
  const used = requests
    .filter(({ paymentMethod }) => paymentMethod === 'booking_code')
    .map(({ paymentReference, requestedGroupId: groupId, createdAt }) => ({
      code: paymentReference ?? '',
      groupId,
      createdAt,
      usedCount: 1,
      status: 'used' as const,
    }));
  // Code i is i days old and expires at 22:00, 6 - i days from today: code 0 in six days, code 6
  // tonight, and codes 7 and 8 on days already past. The expiry isn't made with instantOn, because
  // that would cut future times down to now.
  const unused = Array.from({ length: 9 }, (_, i) => ({
    code: drawCode(sample),
    groupId: random.pick(open).id,
    maxUses: i === 1 ? 5 : 1,
    status: i === 5 ? ('disabled' as const) : ('active' as const),
    createdAt: instantOn(addDays(today, -i), '10:30'),
    expiresAt: new Date(`${addDays(today, 6 - i)}T22:00`), // the oldest have expired
  }));
  return add(schema.bookingCodes, [...used, ...unused]);
}

/** The default form, with transfers and a question for the school. */
function addForm({ add }: Sample) {
  const paymentSettings = {
    bookingCodeEnabled: true,
    eWalletEnabled: true,
    eWalletInstructions: 'حوّل اشتراك الشهر على محفظة السنتر 01005550100، وارفع صورة رسالة التأكيد.',
  };
  // Builds a new object and a new field list, so that the imported default form stays unchanged.
  const config = { ...defaultForm, fields: [...defaultForm.fields, SCHOOL], paymentSettings };
  return add(schema.formConfigs, [{ key: 'booking_form', config }]);
}
