import { useEffect, useState } from 'react';
import type { CallFailure } from '../../../host/bridge.ts';
import type { Submitted } from '../../../host/lib/booking/submission.ts';
import { api } from '../../shell/data/api.ts';
import { fieldsOver } from '../../shell/data/form.ts';
import { Banner, Button, Controls, Form, ignoreEarlyPresses } from '../../shell/kit/index.ts';
import { BookingField } from './BookingField.tsx';
import { BookingStepIndicator } from './BookingStepIndicator.tsx';
import {
  BOOKING_STEPS,
  type BookingState,
  EMPTY_BOOKING,
  listChoices,
  type Step,
  toRequest,
  validateAnswer,
  validateBookingStep,
  withoutStaleChoices,
} from './booking.ts';
import { Choices, ScheduleLines } from './Choices.tsx';
import { EmailCheck, type Verified } from './EmailCheck.tsx';
import { resolveFieldOptions } from './form-config.ts';
import { PaymentStep } from './PaymentStep.tsx';
import { Problem } from './Problem.tsx';
import { type FormSetup, loadOffer } from './setup.ts';
import { bookingErrorText, useFormTexts, useTermText, useWording } from './texts.ts';
import { useCall } from './useCall.ts';

interface BookingWizardProps {
  setup: FormSetup;
  /** Called with the groups as they are now. */
  onOffer: (offer: FormSetup['offer']) => void;
  onSubmitted: (request: Submitted) => void;
}

const GROUP_FULL: CallFailure = { name: 'Error', message: 'This group is full.', code: 'GROUP_FULL' };

/** A verified address is good for one submission, even a refused one, and expires after half an hour. */
const lacksEmailProof = (failure?: CallFailure) => Boolean(failure?.code?.startsWith('OTP_'));

export function BookingWizard({ setup, onOffer, onSubmitted }: BookingWizardProps) {
  const wording = useWording();
  const say = useFormTexts();
  const [booking, setBooking] = useState(EMPTY_BOOKING);
  const [controls] = useState(() => new Controls());
  const [index, setIndex] = useState(0);
  const [verified, setVerified] = useState<Verified>();
  /** `attempt` makes the same message appear anew. */
  const [fault, setFault] = useState<{ text: string; attempt: number }>();
  useEffect(() => {
    if (fault) controls.leadToFault();
  }, [fault, controls]);
  const sending = useCall();

  const form = fieldsOver(
    booking,
    changes => setBooking(last => withoutStaleChoices(setup, { ...last, ...changes })),
    { controls },
  );
  const step = BOOKING_STEPS[index] as Step;
  const isLast = step === (setup.payment.methods.length ? 'payment' : 'group');

  function moveTo(next: number) {
    setFault(undefined);
    sending.forget();
    setIndex(next);
    window.scrollTo(0, 0);
  }

  /** Another child may be booked now: his name belongs on the first step. */
  function changeEmail() {
    setVerified(undefined);
    moveTo(0);
  }

  function forward() {
    if (controls.haveUnreadable) return controls.leadToFault();
    const text = validateBookingStep(step, booking, setup.fields, wording);
    if (text) return showFault(text);
    if (isLast) return submit(verified);
    if (step === 'subject' || step === 'group') return sending.run(loadGroups);
    moveTo(index + 1);
  }

  const showFault = (text: string) => setFault({ text, attempt: (fault?.attempt ?? 0) + 1 });

  /** Before the groups are shown, and before one is paid for: the form may have been open for hours. */
  async function loadGroups() {
    const offer = await loadOffer();
    const current = withoutStaleChoices({ ...setup, offer }, booking);
    onOffer(offer);
    setBooking(current);
    if (step === 'subject' || current.groupId) return moveTo(index + 1);
    showFault(bookingErrorText(wording, GROUP_FULL));
  }

  function submit(proof?: Verified) {
    setFault(undefined);
    setVerified(proof);
    const gate = { otpVerifiedToken: proof?.verifiedToken ?? null, verifiedEmail: proof?.email ?? null };
    const request = { ...toRequest(booking, setup, wording.language), ...gate };
    sending.run(() => api.bookingRequests.create(request).then(onSubmitted));
  }

  const verifiesAgain = lacksEmailProof(sending.failure);
  if (verifiesAgain || (setup.needsEmail && !verified)) {
    return (
      <>
        <FormProgress current={verifiesAgain ? index : -1} />
        {verifiesAgain && <Banner tone="info">{say('verifyAgain')}</Banner>}
        <EmailCheck knownEmail={verified?.email} onVerified={verifiesAgain ? submit : setVerified} />
      </>
    );
  }
  return (
    <Form onSubmit={forward}>
      <FormProgress current={index} />
      <Problem
        key={fault?.attempt}
        text={fault?.text ?? (sending.failure && bookingErrorText(wording, sending.failure))}
      />
      {verified && (
        // On the centre's computer, another family may have left the form after verifying its address.
        <p className="muted wrap-anywhere">
          <bdi>{verified.email}</bdi>{' '}
          <Button variant="link" disabled={sending.busy} onClick={changeEmail}>
            {say('changeEmail')}
          </Button>
        </p>
      )}
      {/* The choice can't change while the groups are loaded. Where "Next" was, a group can lie in the next step. */}
      <fieldset
        key={step}
        ref={ignoreEarlyPresses}
        className="contents"
        disabled={step !== 'payment' && sending.busy}
      >
        <StepContent step={step} setup={setup} form={form} isRefused={Boolean(fault)} />
      </fieldset>
      <div className="mt-2 flex gap-2">
        {index > 0 && (
          <Button size="lg" disabled={sending.busy} onClick={() => moveTo(index - 1)}>
            {say('back')}
          </Button>
        )}
        <Button
          type="submit"
          variant="primary"
          size="lg"
          className="flex-1"
          busy={sending.busy}
          disabled={step === 'group' && listChoices(setup, booking).groups.length === 0}
        >
          {sending.busy ? '...' : say(isLast ? 'confirm' : 'next')}
        </Button>
      </div>
    </Form>
  );
}

function FormProgress({ current }: { current: number }) {
  const say = useFormTexts();
  return <BookingStepIndicator labels={BOOKING_STEPS.map(step => say(`step_${step}`))} current={current} />;
}

interface StepContentProps {
  step: Step;
  setup: FormSetup;
  form: BookingState;
  /** The step was refused: its first invalid field is marked. */
  isRefused: boolean;
}

function StepContent({ step, setup, form, isRefused }: StepContentProps) {
  const wording = useWording();
  const say = useFormTexts();
  const { answers } = form.values;
  const { teachers, subjects, groups } = listChoices(setup, form.values);
  const termOf = useTermText();
  switch (step) {
    case 'info': {
      const invalid = isRefused && setup.fields.find(field => validateAnswer(field, answers, wording));
      return setup.fields.map(field => (
        <BookingField
          key={field.id}
          ref={form.controls?.add}
          field={field}
          options={resolveFieldOptions(field, setup, wording.language)}
          answer={answers[field.id]}
          invalid={field === invalid}
          onAnswer={answer => form.set({ answers: { ...answers, [field.id]: answer } })}
        />
      ));
    }
    case 'teacher':
      return <Choices items={teachers} {...form.bind('teacherId')} empty={say('noTeachers')} />;
    case 'subject':
      return <Choices items={subjects} {...form.bind('subjectId')} empty={say('noSubjects')} />;
    case 'group':
      return (
        <Choices items={groups} {...form.bind('groupId')} empty={say('noGroups')}>
          {group => (
            <>
              <ScheduleLines lines={group.hours} />
              {group.semester && <span className="block">{termOf(group.semester)}</span>}
              {say('capacity')}: {group.capacity}
              {group.membersOnly && (
                <>
                  {' • '}
                  <b className="font-semibold">{say('membersOnly')}</b>
                </>
              )}
            </>
          )}
        </Choices>
      );
    case 'payment':
      return <PaymentStep {...setup.payment} form={form} />;
  }
}
