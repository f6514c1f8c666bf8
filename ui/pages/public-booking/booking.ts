import { readGender, takesGender } from '../../../common/gender.ts';
import { isValidOptionalPhone, normalizePhone } from '../../../common/phone.ts';
import type { Language } from '../../../common/texts.ts';
import type { BookingInput } from '../../../host/lib/booking/submission.ts';
import type { PublicOfferTree } from '../../../host/lib/public-offer.ts';
import type { fieldsOver } from '../../shell/data/form.ts';
import { byTerm } from '../../shell/data/options.ts';
import { namesApart, withBranch } from '../../shell/display/tell-apart.ts';
import {
  type Answers,
  type FormField,
  isChoice,
  labelOf,
  type OptionSources,
  resolveFieldOptions,
  type StoredFormConfig,
} from './form-config.ts';
import { formWording, type Wording } from './texts.ts';

export const BOOKING_STEPS = ['info', 'teacher', 'subject', 'group', 'payment'] as const;
export type Step = (typeof BOOKING_STEPS)[number];
export type PaymentMethod = 'booking_code' | 'e_wallet';

/** These answers have their own fields in the request. The others are sent as `customAnswers`. */
const FIXED_FIELDS = ['field_name', 'field_phone', 'field_parent', 'field_gender', 'field_grade'];

export const EMPTY_BOOKING = {
  answers: {} as Answers,
  teacherId: '',
  subjectId: '',
  groupId: '',
  method: '' as PaymentMethod | '',
  bookingCode: '',
  reference: '',
  proof: null as { name: string; dataUrl: string } | null,
};
export type Booking = typeof EMPTY_BOOKING;
export type BookingState = ReturnType<typeof fieldsOver<Booking>>;

export function paymentOffer(config: StoredFormConfig | null) {
  const settings = config?.paymentSettings ?? {};
  const methods: PaymentMethod[] = [];
  if (settings.bookingCodeEnabled !== false) methods.push('booking_code');
  if (settings.eWalletEnabled ?? settings.vodafoneCashEnabled) methods.push('e_wallet');
  return { methods, instructions: settings.eWalletInstructions ?? settings.vodafoneCashInstructions };
}

const textOf = (answers: Answers, id: string) => String(answers[id] ?? '').trim();

type AskedForm = OptionSources & { fields: FormField[] };
type OfferedForm = AskedForm & { offer: PublicOfferTree };

/**
 * Centres can replace the options of this question, and then only the labels say what was chosen. An unknown answer
 * doesn't narrow the groups.
 */
function genderOf(answers: Answers, form: AskedForm) {
  const field = form.fields.find(({ id }) => id === 'field_gender');
  if (!field) return;
  const labels = (['ar', 'en'] as const).flatMap(language => wordsOf(field, answers, form, language));
  return [textOf(answers, field.id), ...labels].map(readGender).find(Boolean);
}

/** What can be chosen after the earlier answers and choices. */
export function listChoices(form: OfferedForm, { answers, teacherId, subjectId }: Booking) {
  const { offer } = form;
  const gender = genderOf(answers, form);
  const subjects = offer.find(({ teacher }) => teacher.id === teacherId)?.subjects ?? [];
  const groups = subjects.find(({ subject }) => subject.id === subjectId)?.groups ?? [];
  const open = groups.filter(group => takesGender(group, gender));
  return {
    teachers: offer.map(({ teacher }) => teacher),
    subjects: namesApart(subjects.map(({ subject }) => subject)),
    groups: namesApart(open.map(withBranch)).toSorted(byTerm),
  };
}

/** Clears the subject and the group if the booking's other values no longer allow them. */
export function withoutStaleChoices(form: OfferedForm, booking: Booking): Booking {
  const { subjects, groups } = listChoices(form, booking);
  const kept = (chosen: string, listed: { id: string }[]) =>
    listed.some(({ id }) => id === chosen) ? chosen : '';
  return { ...booking, subjectId: kept(booking.subjectId, subjects), groupId: kept(booking.groupId, groups) };
}

/** The message to show if the step isn't complete. */
export function validateBookingStep(step: Step, booking: Booking, fields: FormField[], wording: Wording) {
  const say = formWording(wording);
  if (step === 'info')
    return fields.map(field => validateAnswer(field, booking.answers, wording)).find(Boolean);
  if (step !== 'payment') return booking[`${step}Id`] ? undefined : say(`${step}Required`);
  if (!booking.method) return say('methodRequired');
  if (referenceOf(booking)) return undefined;
  return say(booking.method === 'booking_code' ? 'bookingCodeRequired' : 'referenceRequired');
}

export function validateAnswer(field: FormField, answers: Answers, wording: Wording) {
  const say = formWording(wording);
  const label = labelOf(field, wording.language);
  const text = textOf(answers, field.id);
  if (field.required && !text) return say('required', { label });
  if (field.type === 'phone' && !isValidOptionalPhone(text)) return say('phoneInvalid', { label });
}

const referenceOf = ({ method, bookingCode, reference }: Booking) =>
  method && (method === 'booking_code' ? bookingCode : reference).trim();

/** The labels of the chosen options. They are stored, because the centre may change or delete the options. */
function wordsOf(field: FormField, answers: Answers, sources: OptionSources, language: Language) {
  const options = resolveFieldOptions(field, sources, language);
  return [answers[field.id]].flat().map(chosen => options.find(({ value }) => value === chosen)?.label ?? '');
}

/** Leaves out what was typed for the other payment method. */
export function toRequest(booking: Booking, setup: AskedForm, language: Language): BookingInput {
  const { answers, method } = booking;
  const text = (id: string) => textOf(answers, id);
  const phone = (id: string) => normalizePhone(text(id)) ?? text(id);
  const own = setup.fields.filter(({ id }) => !FIXED_FIELDS.includes(id) && text(id));
  return {
    studentName: text('field_name'),
    studentPhone: phone('field_phone') || null,
    parentPhone: phone('field_parent'),
    studentGrade: text('field_grade') || null,
    studentGender: genderOf(answers, setup) ?? null,
    customAnswers: Object.fromEntries(
      own.map(field => [
        field.id,
        {
          label: labelOf(field, language),
          value: answers[field.id],
          ...(isChoice(field) && { words: wordsOf(field, answers, setup, language) }),
        },
      ]),
    ),
    locale: language,
    subjectId: booking.subjectId,
    requestedGroupId: booking.groupId,
    paymentMethod: method || null,
    paymentStatus: method ? 'submitted' : 'not_required',
    paymentReference: referenceOf(booking) || null,
    paymentProofUrl: (method === 'e_wallet' && booking.proof?.dataUrl) || null,
  };
}
