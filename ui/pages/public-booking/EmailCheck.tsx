import { useState } from 'react';
import { now } from '../../../common/clock.ts';
import { isEmail, normalizeEmail } from '../../../common/email.ts';
import { digitsOnly } from '../../../common/phone.ts';
import { api } from '../../shell/data/api.ts';
import { isolated } from '../../shell/display/format.ts';
import { Button, Field, Form, Input } from '../../shell/kit/index.ts';
import { Problem } from './Problem.tsx';
import { otpErrorText, useFormTexts, useWording } from './texts.ts';
import { useCall } from './useCall.ts';
import { useTimeLeft } from './useTimeLeft.ts';

const CODE_LENGTH = 6;

export type Verified = Awaited<ReturnType<typeof api.bookingOtp.verify>>;

interface EmailCheckProps {
  knownEmail?: string;
  onVerified: (verified: Verified) => void;
}

/** Verifies the family's e-mail address with a code, if the centre requires that. */
export function EmailCheck({ knownEmail = '', onVerified }: EmailCheckProps) {
  const wording = useWording();
  const say = useFormTexts();
  const [email, setEmail] = useState(knownEmail);
  const [code, setCode] = useState('');
  const [sent, setSent] = useState<{ otpId: string; resendAt: number }>();
  const [sending, checking] = [useCall(), useCall()];
  /** The code accepts no more attempts. Another can be requested without waiting. */
  const isSpent = ['OTP_TOO_MANY_ATTEMPTS', 'OTP_CONSUMED'].includes(checking.failure?.code ?? '');
  const resendIn = Math.ceil(useTimeLeft(isSpent ? 0 : (sent?.resendAt ?? 0)) / 1000);

  const sendEmailCode = () =>
    sending.run(async () => {
      checking.forget();
      const address = normalizeEmail(email);
      if (!isEmail(address)) throw new Error(say('emailInvalid'));
      const { otpId, resendAfterSeconds } = await api.bookingOtp.request(address, wording.language);
      setSent({ otpId, resendAt: +now() + resendAfterSeconds * 1000 });
      setCode('');
    });

  const verifyEmailCode = (otpId: string) =>
    checking.run(async () => {
      sending.forget();
      if (code.length !== CODE_LENGTH) throw new Error(say('codeLength'));
      onVerified(await api.bookingOtp.verify(otpId, code));
    });

  function changeEmail() {
    setSent(undefined);
    sending.forget();
    checking.forget();
  }

  const failure = sending.failure ?? checking.failure;
  const problem = <Problem text={failure && otpErrorText(wording, failure)} />;

  if (!sent) {
    return (
      <Form key="email" onSubmit={sendEmailCode}>
        {problem}
        <Intro title={say('verifyEmailTitle')} help={say('verifyEmailHelp')} />
        <Field label={say('emailLabel')} required>
          <Input
            type="email"
            value={email}
            onChange={setEmail}
            placeholder={say('emailPlaceholder')}
            autoComplete="email"
            autoFocus
          />
        </Field>
        <Button type="submit" variant="primary" size="lg" busy={sending.busy} disabled={!email.trim()}>
          {say(sending.busy ? 'sending' : 'sendCode')}
        </Button>
      </Form>
    );
  }
  return (
    <Form key="code" onSubmit={() => verifyEmailCode(sent.otpId)}>
      {problem}
      <Intro title={say('verifyOtpTitle')} help={say('verifyOtpHelp', { email: isolated(email.trim()) })} />
      <Field label={say('codeLabel')} required>
        <Input
          code
          size="lg"
          value={code}
          onChange={typed => setCode(digitsOnly(typed).slice(0, CODE_LENGTH))}
          placeholder="••••••"
          inputMode="numeric"
          autoComplete="one-time-code"
          autoFocus
        />
      </Field>
      <Button
        type="submit"
        variant="primary"
        size="lg"
        busy={checking.busy}
        disabled={code.length < CODE_LENGTH}
      >
        {say(checking.busy ? 'verifying' : 'verifyCode')}
      </Button>
      <div className="flex flex-wrap justify-between gap-2">
        <Button variant="ghost" onClick={changeEmail}>
          {say('changeEmail')}
        </Button>
        <Button variant="ghost" busy={sending.busy} disabled={resendIn > 0} onClick={sendEmailCode}>
          {resendIn > 0 ? say('resendIn', { n: resendIn }) : say('resendCode')}
        </Button>
      </div>
    </Form>
  );
}

const Intro = ({ title, help }: Record<'title' | 'help', string>) => (
  <div>
    <h2 className="font-semibold text-lg">{title}</h2>
    <p className="muted wrap-anywhere">{help}</p>
  </div>
);
