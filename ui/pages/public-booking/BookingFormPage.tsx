import { useState } from 'react';
import type { Submitted } from '../../../host/lib/booking/submission.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { LoadingState } from '../../shell/kit/index.ts';
import { BookingDone } from './BookingDone.tsx';
import { BookingWizard, FormProgress } from './BookingWizard.tsx';
import { EmailCheck, type Verified } from './EmailCheck.tsx';
import { PublicFrame } from './PublicFrame.tsx';
import { loadFormSetup } from './setup.ts';
import { useFormTexts } from './texts.ts';

export default function BookingFormPage() {
  const say = useFormTexts();
  const { data: setup } = useOperation(loadFormSetup, []);
  const [verified, setVerified] = useState<Verified>();
  const [submitted, setSubmitted] = useState<Submitted>();

  function content() {
    if (!setup) return <LoadingState />;
    if (submitted) return <BookingDone request={submitted} />;
    if (verified || !setup.needsEmail) {
      return <BookingWizard setup={setup} verified={verified} onSubmitted={setSubmitted} />;
    }
    return (
      <>
        <FormProgress current={-1} />
        <EmailCheck onVerified={setVerified} />
      </>
    );
  }

  return (
    <PublicFrame title={say('title')} subtitle={say('subtitle')} final={Boolean(submitted)}>
      {content()}
    </PublicFrame>
  );
}
