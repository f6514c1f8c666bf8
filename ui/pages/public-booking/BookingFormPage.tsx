import { Plus } from 'lucide-react';
import { useState } from 'react';
import type { Submitted } from '../../../host/lib/booking/submission.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { Button, ErrorState, LoadingState } from '../../shell/kit/index.ts';
import { BookingDone } from './BookingDone.tsx';
import { BookingWizard } from './BookingWizard.tsx';
import { PublicFrame } from './PublicFrame.tsx';
import { loadFormSetup } from './setup.ts';
import { useFormTexts } from './texts.ts';

export default function BookingFormPage() {
  const say = useFormTexts();
  const { data: setup, busy, reload, setData } = useOperation(loadFormSetup, []);
  const [submitted, setSubmitted] = useState<Submitted>();

  function startAnew() {
    setSubmitted(undefined);
    reload();
  }

  function content() {
    if (!setup) return <LoadingState />;
    if (submitted) return <BookingDone request={submitted} />;
    return (
      <>
        {setup.incomplete && !busy && <ErrorState message={say('listsFailed')} onRetry={reload} />}
        <BookingWizard
          setup={setup}
          onOffer={offer => setData(last => ({ ...last, offer }))}
          onSubmitted={setSubmitted}
        />
      </>
    );
  }

  return (
    <PublicFrame
      title={say('title')}
      subtitle={say('subtitle')}
      hideHeader={Boolean(submitted)}
      next={
        submitted && (
          <Button variant="primary" icon={Plus} onClick={startAnew}>
            {say('nextStudent')}
          </Button>
        )
      }
    >
      {content()}
    </PublicFrame>
  );
}
