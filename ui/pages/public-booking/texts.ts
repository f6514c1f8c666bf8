import { interpolate, type Language, type TextParams, translate } from '../../../common/texts.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { errToMessage, isLostConnection } from '../../shell/data/errors.ts';
import CANCEL_PAGE_TEXTS from './cancel-texts.json' with { type: 'json' };
import BOOKING_ERROR_TEXTS from './error-texts.json' with { type: 'json' };
import BOOKING_FORM_TEXTS from './form-texts.json' with { type: 'json' };

type FormText = keyof typeof BOOKING_FORM_TEXTS.en;

export const formWording = (language: Language) => (key: FormText, params?: TextParams) =>
  interpolate(BOOKING_FORM_TEXTS[language][key], params);

export const useFormTexts = () => formWording(useLanguage().language);
export const useCancelTexts = () => CANCEL_PAGE_TEXTS[useLanguage().language];

interface Details {
  groupName?: string | null;
  waitSec?: number;
  attemptsLeft?: number;
}

const detailsOf = ({ details }: CallFailure) => (details ?? {}) as Details;

/** Why it failed, unless that is the connection: what to do about it is the centre's affair and helps nobody. */
export const reasonOr = (language: Language, failure: CallFailure | undefined, fallback: string) =>
  failure && !isLostConnection(failure)
    ? errToMessage(failure, (key, params) => translate(language, key, params))
    : fallback;

/** Why a submission was refused. */
export function bookingErrorText(language: Language, failure: CallFailure) {
  const say = formWording(language);
  const name = detailsOf(failure).groupName;
  const texts: Record<string, string> = {
    ...BOOKING_ERROR_TEXTS[language],
    STUDENT_ALREADY_ENROLLED_IN_GROUP: say('enrolledInGroup', { group: name ? ` (${name})` : '' }),
    STUDENT_ALREADY_ENROLLED_IN_SUBJECT: say('enrolledInSubject', {
      group: name ? say('inGroup', { name }) : '',
    }),
  };
  return texts[failure.code ?? ''] ?? reasonOr(language, failure, say('submitFailed'));
}

/** Why a code was not sent, or not accepted. */
export function otpErrorText(language: Language, failure: CallFailure) {
  const say = formWording(language);
  const { waitSec = 60, attemptsLeft } = detailsOf(failure);
  const texts: Record<string, string> = {
    INVALID_EMAIL: say('emailInvalid'),
    TEXT_TOO_LONG: BOOKING_ERROR_TEXTS[language].TEXT_TOO_LONG,
    OTP_RATE_LIMITED: say('otpRateLimited', { n: waitSec }),
    OTP_SEND_FAILED: say('otpSendFailed'),
    INVALID_OTP_CODE:
      say('wrongCode') + (attemptsLeft === undefined ? '' : say('attemptsLeft', { n: attemptsLeft })),
    OTP_EXPIRED: say('codeExpired'),
    OTP_CONSUMED: say('codeExpired'),
    OTP_TOO_MANY_ATTEMPTS: say('codeExpired'),
  };
  return texts[failure.code ?? ''] ?? reasonOr(language, failure, say('emailFailed'));
}
