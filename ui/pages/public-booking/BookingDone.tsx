import { Link } from 'react-router-dom';
import type { Submitted } from '../../../host/lib/booking/submission.ts';
import { cancelBookingUrl } from '../../shell/display/links.ts';
import { CopyButton } from '../../shell/kit/index.ts';
import { Outcome } from './Outcome.tsx';
import { useFormTexts } from './texts.ts';

const PANEL = 'well flex flex-col items-center gap-3 text-center';

export function BookingDone({ request: { attendanceCode, cancelToken } }: { request: Submitted }) {
  const say = useFormTexts();
  return (
    <>
      <Outcome title={say('successTitle')} text={say('successMsg')} />
      {attendanceCode && (
        <section className={PANEL}>
          <h3 className="font-semibold">{say('attendanceCodeTitle')}</h3>
          <p
            className="select-all font-mono font-semibold text-3xl text-primary-ink tracking-widest"
            dir="ltr"
          >
            {attendanceCode}
          </p>
          <CopyButton value={attendanceCode} label={say('attendanceCodeCopy')} silent />
          <p className="hint">{say('attendanceCodeHelp')}</p>
        </section>
      )}
      {cancelToken && (
        <section className={PANEL}>
          <h3 className="font-semibold">{say('cancelLinkTitle')}</h3>
          <div className="flex flex-wrap justify-center gap-2">
            <Link to={`/booking/cancel/${cancelToken}`} className="btn btn-outline btn-sm">
              {say('cancelLinkOpen')}
            </Link>
            <CopyButton value={cancelBookingUrl(cancelToken, '')} label={say('cancelLinkCopy')} silent />
          </div>
          <p className="hint">{say('cancelLinkHelp')}</p>
        </section>
      )}
    </>
  );
}
