import { interpolate, type Language, type TextParams } from '../../../common/texts.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import { useLanguage, useVerticalT, type VerticalT } from '../../shell/contexts/language.tsx';
import { useVertical } from '../../shell/contexts/vertical.ts';
import { errToMessage, isLostConnection } from '../../shell/data/errors.ts';
import CANCEL_PAGE_TEXTS from './cancel-texts.json' with { type: 'json' };
import BOOKING_ERROR_TEXTS from './error-texts.json' with { type: 'json' };
import BOOKING_FORM_TEXTS from './form-texts.json' with { type: 'json' };

export interface Wording {
  language: Language;
  isAcademic: boolean;
  t: VerticalT;
}

export function useWording(): Wording {
  const { language } = useLanguage();
  const { isAcademic } = useVertical();
  return { language, isAcademic, t: useVerticalT() };
}

/** In a university, `key__academic` replaces `key`. */
function inWording<T extends Record<string, string>>(
  tables: Record<Language, T>,
  { language, isAcademic }: Wording,
): T {
  const texts = tables[language];
  if (!isAcademic) return texts;
  const pick = ([key, text]: [string, string]) => [key, texts[`${key}__academic`] ?? text];
  return Object.fromEntries(Object.entries(texts).map(pick));
}

type FormText = Exclude<keyof typeof BOOKING_FORM_TEXTS.en, `${string}__academic`>;

export function formWording(wording: Wording) {
  const texts = inWording(BOOKING_FORM_TEXTS, wording);
  return (key: FormText, params?: TextParams) => interpolate(texts[key], params);
}

export const useFormTexts = () => formWording(useWording());
export const useCancelTexts = () => inWording(CANCEL_PAGE_TEXTS, useWording());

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
    ...inWording(BOOKING_ERROR_TEXTS, wording),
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
