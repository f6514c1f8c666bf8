import { interpolate, type Language, type TextParams } from '../../../common/texts.ts';
import type { Semester } from '../../../db/schema/index.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import { useLanguage, useVerticalT, type VerticalT } from '../../shell/contexts/language.tsx';
import { errToMessage, isLostConnection } from '../../shell/data/errors.ts';
import { isolated } from '../../shell/display/format.ts';
import { formatDate } from '../../shell/display/instants.ts';
import CANCEL_PAGE_TEXTS from './cancel-texts.json' with { type: 'json' };
import BOOKING_ERROR_TEXTS from './error-texts.json' with { type: 'json' };
import BOOKING_FORM_TEXTS from './form-texts.json' with { type: 'json' };

export interface Wording {
  language: Language;
  t: VerticalT;
}

export function useWording(): Wording {
  const { language } = useLanguage();
  return { language, t: useVerticalT() };
}

type FormText = keyof typeof BOOKING_FORM_TEXTS.en;

export function formWording({ language }: Wording) {
  const texts = BOOKING_FORM_TEXTS[language];
  return (key: FormText, params?: TextParams) => interpolate(texts[key], params);
}

export const useFormTexts = () => formWording(useWording());
export const useCancelTexts = () => CANCEL_PAGE_TEXTS[useLanguage().language];

/** "From 05 Jan 2026 to 30 May 2026" */
export function useTermText() {
  const { language } = useLanguage();
  const say = useFormTexts();
  const dayOf = (stored: string) => isolated(formatDate(`${stored}T00:00`, language));
  return ({ startDate, endDate }: Pick<Semester, 'startDate' | 'endDate'>) =>
    say('term', { from: dayOf(startDate), to: dayOf(endDate) });
}

interface Details {
  groupName?: string | null;
  waitSec?: number;
  attemptsLeft?: number;
}

const detailsOf = ({ details }: CallFailure) => (details ?? {}) as Details;

/** Returns `fallback` for a lost connection, whose usual text is meant for staff. */
export const reasonOr = ({ t }: Wording, failure: CallFailure | undefined, fallback: string) =>
  !failure || isLostConnection(failure) ? fallback : errToMessage(failure, t);

export function bookingErrorText(wording: Wording, failure: CallFailure) {
  const say = formWording(wording);
  const name = detailsOf(failure).groupName;
  const texts: Record<string, string> = {
    ...BOOKING_ERROR_TEXTS[wording.language],
    STUDENT_ALREADY_ENROLLED_IN_GROUP: say('enrolledInGroup', { group: name ? ` (${name})` : '' }),
    STUDENT_ALREADY_ENROLLED_IN_SUBJECT: say('enrolledInSubject', {
      group: name ? say('inGroup', { name }) : '',
    }),
  };
  return texts[failure.code ?? ''] ?? reasonOr(wording, failure, say('submitFailed'));
}

export function otpErrorText(wording: Wording, failure: CallFailure) {
  const say = formWording(wording);
  const { waitSec = 60, attemptsLeft } = detailsOf(failure);
  const texts: Record<string, string> = {
    INVALID_EMAIL: say('emailInvalid'),
    TEXT_TOO_LONG: BOOKING_ERROR_TEXTS[wording.language].TEXT_TOO_LONG,
    OTP_RATE_LIMITED: say('otpRateLimited', { n: waitSec }),
    OTP_SEND_FAILED: say('otpSendFailed'),
    INVALID_OTP_CODE:
      say('wrongCode') + (attemptsLeft === undefined ? '' : say('attemptsLeft', { n: attemptsLeft })),
    OTP_EXPIRED: say('codeExpired'),
    OTP_CONSUMED: say('codeExpired'),
    OTP_TOO_MANY_ATTEMPTS: say('codeExpired'),
  };
  return texts[failure.code ?? ''] ?? reasonOr(wording, failure, say('emailFailed'));
}
