import { useState } from 'react';
import { useParams } from 'react-router-dom';
import type { CallFailure } from '../../../host/bridge.ts';
import type { BookingSummary } from '../../../host/lib/booking/cancellation.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { Banner, LoadingState } from '../../shell/kit/index.ts';
import { BookingSummaryCard } from './BookingSummaryCard.tsx';
import { CancelStep } from './CancelStep.tsx';
import { Outcome } from './Outcome.tsx';
import { PublicFrame } from './PublicFrame.tsx';
import { messageOr, useCancelTexts } from './texts.ts';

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
  const { language } = useLanguage();
  const [outcome, setOutcome] = useState<{ alreadyCancelled?: boolean }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a switch of the language asks again
  const { data } = useOperation(() => lookUp(token), [token, language]);

  if (!data) return <LoadingState />;
  const { summary, failure } = data;
  if (!summary) {
    const reason =
      failure?.code === 'CANCEL_TOKEN_NOT_FOUND'
        ? texts.errNotFound
        : messageOr(failure, texts.errLoadFailed);
    const text = token ? reason : texts.errMissingToken;
    return <Outcome failed title={texts.notFoundTitle} text={text} />;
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
