/*
 * Draws the booking requests as one table, a row for each, and passes what the user does there to
 * callbacks and to the `approval` object of the parent. The cells are small components that get
 * the request itself and pick their own wording. The status steers much of a row: while it is
 * pending, the last cell holds the buttons that decide, and afterwards it holds what came of the
 * decision. No cell calls the host directly, so a changed row shows only when the parent passes
 * new requests or a new `approval`.
 */
import { Image } from 'lucide-react';
import { useState } from 'react';
import { placeOf } from '../../../common/schedule.ts';
import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { isolated } from '../../shell/display/format.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import { formatWeekdays } from '../../shell/display/weekdays.ts';
import { Button, CopyButton, Ltr, Table } from '../../shell/kit/index.ts';
import { GroupName } from '../branches/index.ts';
import { useTermText } from '../public-booking/index.ts';
import { describeAnswers, type Questions } from './answers.ts';
import { PaymentBadge, RequestStatusBadge } from './badges.tsx';
import { amountOf, methodOf } from './payment.ts';
import type { Approval } from './useApproval.ts';

/** As narrow as their contents allow, or the buttons would cover the status in a window of 1280 pixels. */
const columnsOf = (isRTL: boolean) =>
  ({
    student: { kind: 'person', width: 132, grows: true },
    parent_phone: { kind: 'phone', width: 126 },
    subject: { kind: 'text', width: 86, grows: true },
    group: { kind: 'person', width: isRTL ? 152 : 136, grows: true }, // most times in one line
    payment: { kind: 'text', width: 124 },
    created: { kind: 'date', width: 104 },
    status: { kind: 'status', width: 91 },
    actions: { kind: 'menu', width: isRTL ? 124 : 164, className: 'text-start' },
  }) as const;

/**
 * Goes unchanged through the table to both Decisions and Outcome, which each take the members that
 * they need. A new action for a row therefore needs no change in the table itself.
 */
interface Actions {
  approval: Approval;
  onReject: (request: ListedRequest) => void;
  onReviewPayment: (request: ListedRequest) => void;
}

interface BookingRequestsTableProps extends Actions {
  requests: ListedRequest[];
  /**
   * Without them the answers still appear: describeAnswers then uses the words kept with each
   * answer, or else the bare id and value.
   */
  questions?: Questions;
  onViewProof: (request: ListedRequest) => void;
}

/**
 * What is left of the props after the three named ones is exactly Actions, so it can be spread
 * into the last cell of each row. The warning about mail needs both an approved status and
 * `lacksMail`, so a pending request without mail shows none.
 */
export function BookingRequestsTable({
  requests,
  questions,
  onViewProof,
  ...actions
}: BookingRequestsTableProps) {
  const t = useVerticalT();
  // The direction changes two widths only. From left to right the columns take 963 pixels
  // together, and from right to left 939: the group gains 16, but the actions give up 40. Widening
  // one column means checking both sums.
  const { isRTL } = useLanguage();
  return (
    <Table
      bare
      className="[&_:is(td,th)]:px-2 [&_:is(td,th):first-child]:ps-4"
      columns={columnsOf(isRTL)}
      headOf={column => t(`booking_requests.table.${column}`)}
      rows={requests}
      cellsOf={request => ({
        student: <Applicant request={request} questions={questions} />,
        parent_phone: (
          <>
            <bdi>{request.parentPhone}</bdi>
            {request.status === 'approved' && request.lacksMail && (
              <p className="text-warning-ink text-xs" title={t('booking_requests.toast.email_failed')}>
                {t('booking_requests.row.lacks_mail')}
              </p>
            )}
          </>
        ),
        subject: request.subject?.name,
        group: request.group && <Group group={request.group} isWaiting={request.status === 'pending'} />,
        payment: <Payment request={request} onViewProof={() => onViewProof(request)} />,
        created: formatInstant(request.createdAt, 'MMM dd, yyyy'),
        status: <RequestStatusBadge status={request.status} />,
        actions: <RequestActions request={request} {...actions} />,
      })}
    />
  );
}

/** Wraps, since what families typed can be of any length. */
const LINES = 'flex flex-col items-start whitespace-normal py-1.5 [overflow-wrap:anywhere]';

/**
 * Only the name is certain to have a line; each other line is left out if its value is missing.
 * Names are cut after two lines and answers after three, so both carry their full text as a title.
 * The review note waits until the request is no longer pending.
 */
function Applicant({ request, questions }: { request: ListedRequest; questions?: Questions }) {
  const { t, language } = useLanguage();
  const { studentPhone, parentEmail, studentGrade, studentGender, reviewNote } = request;
  // The gender is tested before its key is built, or a missing one would ask for the text of
  // `gender_null`. Dropping empty entries keeps the separator right: grade and gender give "A ·
  // B", one of them alone gives "A", and none gives no line.
  const about = [studentGrade, studentGender && t(`booking_requests.row.gender_${studentGender}`)].filter(
    Boolean,
  );
  return (
    <div className={LINES}>
      <bdi className="line-clamp-2 font-medium text-ink" title={request.studentName}>
        {request.studentName}
      </bdi>
      {studentPhone && (
        <p className="hint">
          <Ltr>{studentPhone}</Ltr>
        </p>
      )}
      {parentEmail && (
        <p className="hint">
          <Ltr>{parentEmail}</Ltr>
        </p>
      )}
      {about.length > 0 && <p className="hint">{about.join(' · ')}</p>}
      {describeAnswers(request, questions, language).map(({ id, label, text }) => (
        <p key={id} className="hint line-clamp-3" dir="auto" title={text}>
          {label}: <bdi>{text}</bdi>
        </p>
      ))}
      {request.status !== 'pending' && reviewNote && (
        <p className="hint">{t('booking_requests.row.note_prefix', { note: isolated(reviewNote) })}</p>
      )}
    </div>
  );
}

/**
 * The table draws a Group only if the request has one, so the type leaves out null and the
 * component needs no check of its own.
 */
type RequestedGroup = NonNullable<ListedRequest['group']>;

/**
 * With its times, since a family comes at those that its form showed, and can have chosen last term's group. Hours that
 * stood beside another day would be told to the family, so they have a line with their days, and never leave the last.
 */
function Group({ group, isWaiting }: { group: RequestedGroup; isWaiting: boolean }) {
  const { t } = useLanguage();
  // State takes its first value when the row appears and ignores later ones. A request decided
  // while on screen therefore keeps its times, while one that was already decided when its row
  // appeared shows only the group's name and branch.
  const [hasTimes] = useState(isWaiting); // also once decided, so that no row below moves
  const termOf = useTermText();
  const { name, branch, week, semester } = group;
  return (
    <>
      <GroupName name={name} branch={branch} />
      {hasTimes &&
        week.map(({ days, hours, ...line }) => {
          // `line` is the entry without its days and hours, which have a line of their own above.
          // An entry without a place gets no second line.
          const place = placeOf(line, t);
          return (
            <div key={days[0]} className="hint">
              <p className="[&>bdi]:whitespace-nowrap">
                {`${formatWeekdays(days, t)}\u00A0`}
                <Ltr>{hours}</Ltr>
              </p>
              {place && (
                <p>
                  <bdi>{place}</bdi>
                </p>
              )}
            </div>
          );
        })}
      {hasTimes && semester && <p className="hint">{termOf(semester)}</p>}
    </>
  );
}

/**
 * Badge and amount always have their place, with a dash for a missing amount. The reference and
 * the button appear only if the request has them. `hasPaymentProof` just says that there is a
 * photo, which is loaded after the press.
 */
function Payment({ request, onViewProof }: { request: ListedRequest; onViewProof: () => void }) {
  const { t } = useLanguage();
  return (
    <div className={LINES}>
      <PaymentBadge request={request} />
      <p className="hint">
        {t('booking_requests.row.amount_label', { amount: isolated(amountOf(request)) })}
      </p>
      {request.paymentReference && (
        <p className="hint">
          {t('booking_requests.row.ref_label', { ref: isolated(request.paymentReference) })}
        </p>
      )}
      {request.hasPaymentProof && (
        <Button size="sm" icon={Image} onClick={onViewProof}>
          {t('booking_requests.row.view_proof')}
        </Button>
      )}
    </div>
  );
}

/** Always of the same height, so that a decision doesn't move the rows below. */
const RequestActions = (props: Actions & { request: ListedRequest }) => (
  <div className="flex h-22 flex-col items-start justify-center gap-0.5">
    {props.request.status === 'pending' ? <Decisions {...props} /> : <Outcome {...props} />}
  </div>
);

/**
 * A dash stands for a request without a known outcome. An outcome can lack its code, and then only
 * the cancel link is offered. The link itself isn't written out, as the button copies it.
 */
function Outcome({ request, approval: { outcomeOf } }: Actions & { request: ListedRequest }) {
  const { t } = useLanguage();
  const outcome = outcomeOf(request);
  if (!outcome) return '—';
  return (
    <>
      {outcome.code && (
        <p className="flex flex-wrap items-center gap-x-1.5 whitespace-normal text-xs leading-4">
          {t('booking_requests.row.code')} <b className="code select-all text-ink">{outcome.code}</b>
        </p>
      )}
      <p className="whitespace-normal text-xs leading-4">{t('booking_requests.toast.cancel_link_ready')}</p>
      <CopyButton silent value={outcome.cancelLink} />
    </>
  );
}

/**
 * The button for the payment fills a row of its own above the other two, and only for the
 * e-wallet. It goes through methodOf, so requests with the older name of that method get it as
 * well. Missing permissions disable Approve and Reject rather than hide them, which keeps the
 * layout the same for each user.
 */
function Decisions({ request, approval, onReject, onReviewPayment }: Actions & { request: ListedRequest }) {
  const { t } = useLanguage();
  const { has } = useAuthz();
  // Disables Approve and also changes its title, so that the user can read why it can't be
  // pressed. Reject stays possible, since an unconfirmed payment is no obstacle to it.
  const isBlocked = approval.isBlocked(request);
  // Asks about this request, not about approvals in general. While it is true, Reject is disabled
  // too, so that a row can't send both decisions at once.
  const isApproving = approval.approve.busyWith(request);
  return (
    <div className="grid w-max grid-cols-2 gap-1.5">
      {methodOf(request) === 'e_wallet' && (
        <Button size="sm" className="col-span-2" onClick={() => onReviewPayment(request)}>
          {t('booking_requests.actions.confirm_payment')}
        </Button>
      )}
      <Button
        size="sm"
        variant="primary"
        busy={isApproving}
        disabled={isBlocked || !approval.isReady || !has('booking_requests.approve')}
        title={t(
          isBlocked ? 'booking_requests.actions.approval_blocked' : 'booking_requests.actions.approve_title',
        )}
        onClick={() => approval.approve(request)}
      >
        {t(isApproving ? 'booking_requests.actions.approving' : 'booking_requests.actions.approve')}
      </Button>
      <Button
        size="sm"
        className="enabled:text-danger-ink"
        disabled={isApproving || !has('booking_requests.reject')}
        onClick={() => onReject(request)}
      >
        {t('booking_requests.actions.reject')}
      </Button>
    </div>
  );
}
