import { useState } from 'react';
import type { BookingSummary } from '../../../host/lib/booking/cancellation.ts';
import { api } from '../../shell/data/api.ts';
import { Button } from '../../shell/kit/index.ts';
import { reasonOr, useCancelTexts, useWording } from './texts.ts';
import { useCall } from './useCall.ts';
import { useTimeLeft } from './useTimeLeft.ts';

interface CancelStepProps {
  token: string;
  summary: BookingSummary;
  onCancelled: (answer: { alreadyCancelled?: boolean }) => void;
}

export function CancelStep({
  token,
  summary: { status, cancelDeadline, losesCode },
  onCancelled,
}: CancelStepProps) {
  const texts = useCancelTexts();
  const wording = useWording();
  const [asking, setAsking] = useState(false);
  const { run, busy, failure, forget } = useCall();
  const refusals: Record<string, string> = {
    WINDOW_EXPIRED: texts.errWindowExpired,
    CANNOT_CANCEL_STATUS: texts.errCannotCancel,
  };

  const cancel = () => run(() => api.bookingRequests.cancel({ token }).then(onCancelled));
  function keep() {
    setAsking(false);
    forget();
  }

  return (
    <>
      {status === 'approved' && cancelDeadline && <Countdown deadline={Date.parse(cancelDeadline)} />}
      {asking ? (
        <div className="well flex flex-col gap-3 bg-danger-soft text-danger-ink">
          <p>{texts.confirmPrompt}</p>
          {losesCode && <p>{texts.codeStaysUsed}</p>}
          {failure && (
            <p role="alert" className="font-semibold">
              {refusals[failure.code ?? ''] ?? reasonOr(wording, failure, texts.errCancelFailed)}
            </p>
          )}
          <div className="grid grid-cols-2 gap-2">
            <Button size="lg" className="text-ink" disabled={busy} onClick={keep} autoFocus>
              {texts.confirmKeep}
            </Button>
            <Button size="lg" variant="danger" busy={busy} onClick={cancel}>
              {busy ? texts.confirmCancelling : texts.confirmCancel}
            </Button>
          </div>
        </div>
      ) : (
        <Button
          size="lg"
          variant="danger"
          disabled={status !== 'pending' && status !== 'approved'}
          onClick={() => setAsking(true)}
        >
          {texts.cancelBtn}
        </Button>
      )}
    </>
  );
}

function Countdown({ deadline }: { deadline: number }) {
  const texts = useCancelTexts();
  const left = useTimeLeft(deadline);
  if (!left) return null;
  const seconds = left / 1000;
  const figures = [seconds / 3600, (seconds % 3600) / 60, seconds % 60];
  return (
    <div className="well bg-info-soft text-center text-info-ink">
      <p>{texts.timeRemaining}</p>
      <p role="timer" className="font-mono font-semibold text-3xl" dir="ltr">
        {figures.map(figure => String(Math.floor(figure)).padStart(2, '0')).join(':')}
      </p>
    </div>
  );
}
