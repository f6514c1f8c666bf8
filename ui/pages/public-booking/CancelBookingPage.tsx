import { useState } from 'react';
import { useParams } from 'react-router-dom';
import type { CallFailure } from '../../../host/bridge.ts';
import type { BookingSummary } from '../../../host/lib/booking/cancellation.ts';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { Banner, Button, LoadingState } from '../../shell/kit/index.ts';
import { BookingSummaryCard } from './BookingSummaryCard.tsx';
import { CancelStep } from './CancelStep.tsx';
import { Outcome } from './Outcome.tsx';
import { PublicFrame } from './PublicFrame.tsx';
import { reasonOr, useCancelTexts, useWording } from './texts.ts';

export default function CancelBookingPage() {
  const { token = '' } = useParams();
  return (
    <PublicFrame title={useCancelTexts().pageTitle}>
      <Cancellation key={token} token={token} />
    </PublicFrame>
  );
}

const lookUp = (token: string): Promise<{ summary?: BookingSummary; failure?: CallFailure }> =>
  api.bookingRequests.getByCancelToken(token).then(
    summary => ({ summary }),
    failure => ({ failure }),
  );

function Cancellation({ token }: { token: string }) {
  const texts = useCancelTexts();
  const wording = useWording();
  const [outcome, setOutcome] = useState<{ alreadyCancelled?: boolean }>();
  const { data, busy, reload } = useOperation(() => lookUp(token), [token], { perLanguage: true });

  if (!data || busy) return <LoadingState />;
  const { summary, failure } = data;
  if (!token || failure?.code === 'CANCEL_TOKEN_NOT_FOUND') {
    const text = token ? texts.errNotFound : texts.errMissingToken;
    return <Outcome failed title={texts.notFoundTitle} text={text} />;
  }
  // Doesn't say that the link is invalid: the family might throw away the only one it has.
  if (!summary) {
    return (
      <>
        <Outcome
          failed
          title={texts.loadFailedTitle}
          text={reasonOr(wording, failure, texts.errLoadFailed)}
        />
        <Button size="lg" variant="primary" onClick={reload}>
          {texts.retry}
        </Button>
      </>
    );
  }
  if (outcome) {
    const text = outcome.alreadyCancelled ? texts.successAlreadyCancelled : texts.successMsg;
    return <Outcome title={texts.successTitle} text={text} />;
  }

  const isTooLate = summary.status === 'approved' && summary.windowExpired;
  return (
    <>
      <BookingSummaryCard summary={summary} />
      {summary.alreadyCancelled && <p className="well muted text-center">{texts.alreadyCancelledNotice}</p>}
      {isTooLate && <Banner tone="warning">{texts.windowExpiredNotice}</Banner>}
      {!summary.alreadyCancelled && !isTooLate && (
        <CancelStep token={token} summary={summary} onCancelled={setOutcome} />
      )}
    </>
  );
}
