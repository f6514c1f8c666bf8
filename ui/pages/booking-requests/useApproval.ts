import { useRef, useState } from 'react';
import { toast } from 'sonner';
import type { Student } from '../../../db/schema/index.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import type { ApprovalAnswers } from '../../../host/lib/booking/approval.ts';
import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { withAnswers } from '../../shell/data/answers.ts';
import { api } from '../../shell/data/api.ts';
import { useCenterSettings } from '../../shell/data/centre-settings.ts';
import { useVisit } from '../../shell/data/list.ts';
import { refuse, useAction, useOperation } from '../../shell/data/operations.ts';
import { whileSending } from '../../shell/data/untold.tsx';
import { isolated, listNames, listTraits } from '../../shell/display/format.ts';
import { cancelBookingUrl } from '../../shell/display/links.ts';
import { useConfirm } from '../../shell/kit/index.ts';
import { useSecondSeat } from '../groups/index.ts';
import { approvalBlockedByPayment } from './payment.ts';

/** Time to tell the family, or to write the code down. */
const CODE_SHOWN_MS = 12_000;

/**
 * Details of a refusal: an e-mail address that staff must confirm, older requests for the group, or students who may be
 * the child.
 */
type Address = Record<'name' | 'email', string>;
type Earlier = { count: number; seats: number; names: string[] };
type Child = Pick<
  Student,
  'id' | 'fullName' | 'grade' | 'faculty' | 'academicYear' | 'phone' | 'parentPhone'
>;
type Answer = Awaited<ReturnType<typeof api.bookingRequests.approve>>;
export type Approval = ReturnType<typeof useApproval>;

/** The families that one toast names together, as long as it is shown. */
const unmailed: string[] = [];
const forgetUnmailed = () => unmailed.splice(0);

interface ApprovalOptions {
  reload: () => Promise<void>;
  /** Shows in the list what has become of a request. */
  show: (request: ListedRequest, outcome: Partial<ListedRequest>) => void;
}

export function useApproval({ reload, show }: ApprovalOptions) {
  const t = useVerticalT();
  const { settings, loading } = useCenterSettings();
  const { data: tenant } = useOperation(api.tenants.getCurrent, [], { silent: true });
  const confirm = useConfirm();
  const askAboutSeat = useSecondSeat('approve');
  const [answers, setAnswers] = useState<Record<string, Answer>>({});
  const lastToast = useRef<string | number>(null);
  const visit = useVisit();
  /** Whether a group's older requests may be passed over, until the page is opened anew. */
  const overtaking = useRef(new Map<string, Promise<boolean>>()).current;
  const queueOf = ({ group }: ListedRequest) => `${visit} ${group?.id}`;
  const isBlocked = (request: ListedRequest) =>
    request.status === 'pending' && approvalBlockedByPayment(request, settings);

  const approve = useAction(
    async (request: ListedRequest) => {
      if (isBlocked(request)) refuse('booking_requests.validation.payment_required');
      const approved = await withAnswers(
        (answers: ApprovalAnswers) => api.bookingRequests.approve(request.id, null, answers),
        {
          address: 'ask',
          child: 'ask',
          alsoIn: [],
          rejectedPayment: 'ask',
          earlier: (await overtaking.get(queueOf(request))) ? undefined : 'ask',
          withoutWaiting: true,
        },
        refusal => ask(request, refusal),
      );
      if (!approved) return false;
      setAnswers(last => ({ ...last, [request.id]: approved }));
      show(request, { status: 'approved' });
      tell(approved, request);
      followMail(request, approved);
      return approved;
    },
    {
      failed: 'booking_requests.toast.approve_failed',
      codes: { PAYMENT_REJECTED: 'booking_requests.validation.payment_required' },
      after: reload,
    },
  );

  /** Replaces the last code: several side by side would cover the next requests' buttons. */
  function tell({ attendanceCode: code }: Answer, { studentName }: ListedRequest) {
    const description = isolated(studentName);
    const long = { description, duration: CODE_SHOWN_MS };
    if (lastToast.current) toast.dismiss(lastToast.current);
    lastToast.current = code
      ? toast.success(t('booking_requests.toast.approved_with_code', { code }), long)
      : toast.success(t('booking_requests.toast.approved'), { description });
  }

  /** The mail can take minutes, so the user may be on another page when it fails. */
  async function followMail(request: ListedRequest, { attendanceCode }: Answer) {
    const mailed = api.bookingRequests.awaitConfirmation(request.id).catch(() => null);
    if ((await whileSending(mailed)) !== false) return;
    show(request, { lacksMail: true });
    unmailed.push(listTraits(request.studentName, attendanceCode));
    toast.warning(t('booking_requests.toast.email_failed'), {
      id: 'unmailed',
      description: unmailed.join(' • '),
      duration: CODE_SHOWN_MS,
      onAutoClose: forgetUnmailed,
      onDismiss: forgetUnmailed,
    });
  }

  function ask(request: ListedRequest, refusal: CallFailure) {
    const { code, details } = refusal;
    if (code === 'PAYMENT_REJECTED' && !isBlocked({ ...request, paymentStatus: 'rejected' }))
      return askAboutPayment(request);
    if (code === 'CHILD_UNCONFIRMED') return askWhoItIs(request, details as Child[]);
    if (code === 'EARLIER_UNCONFIRMED') return askAboutEarlier(request, details as Earlier);
    if (code === 'ADDRESS_UNCONFIRMED') return askWhoseAddress(details as Address);
    return askAboutSeat(refusal, request.studentName, request.group);
  }

  async function askAboutPayment(request: ListedRequest) {
    show(request, { paymentStatus: 'rejected' });
    const isMeant = await confirm({
      title: t('booking_requests.rejected_payment.title'),
      body: request.studentName, // the user may have gone on with the next row
      confirmText: t('booking_requests.earlier.btn'),
      staysOpen: true,
    });
    return isMeant ? { rejectedPayment: undefined } : undefined;
  }

  async function askWhoItIs(request: ListedRequest, children: Child[]) {
    const { studentName, studentGrade, studentPhone, parentPhone } = request;
    let answer: ApprovalAnswers | undefined;
    await confirm({
      title: t('booking_requests.child.title', { name: isolated(studentName) }),
      body: t('booking_requests.child.body'),
      choices: [
        ...children.map(({ id, fullName, grade, faculty, academicYear, phone, parentPhone }) => ({
          id,
          text: fullName,
          hint: listTraits(grade, faculty, academicYear, phone, parentPhone),
        })),
        {
          id: 'new',
          text: t('booking_requests.child.another'),
          // The dialog covers the request, so it shows the request's own phones.
          hint: listTraits(studentGrade, studentPhone, parentPhone),
        },
      ],
      onChoose(child) {
        answer = { child };
      },
      staysOpen: true,
    });
    return answer;
  }

  async function askAboutEarlier(request: ListedRequest, { names, ...counts }: Earlier) {
    const queue = queueOf(request);
    const last = overtaking.get(queue);
    const ask = () =>
      confirm({
        title: t('booking_requests.earlier.title', counts),
        body: listNames(names),
        confirmText: t('booking_requests.earlier.btn'),
        staysOpen: true,
      });
    // Requests that were approved at once wait for the first one's answer, which may be enough.
    const answer = last ? last.then(isMeant => isMeant || ask()) : ask();
    overtaking.set(queue, answer);
    return (await answer) ? { earlier: undefined } : undefined;
  }

  async function askWhoseAddress({ name, email }: Address) {
    const say = { name: isolated(name), email: isolated(email) };
    let answer: ApprovalAnswers | undefined;
    const isTheirs = await confirm({
      title: t('booking_requests.address.title', say),
      body: t('booking_requests.address.body', say),
      confirmText: t('booking_requests.address.store'),
      instead: {
        text: t('booking_requests.address.leave'),
        action: () => {
          answer = { address: 'leave' };
        },
      },
      staysOpen: true,
    });
    return isTheirs ? ({ address: 'store' } as const) : answer;
  }

  /** What the family needs after the approval. */
  function outcomeOf({ id }: ListedRequest) {
    const answer = answers[id];
    return (
      answer && {
        code: answer.attendanceCode,
        cancelLink: cancelBookingUrl(answer.cancelToken, tenant?.slug ?? ''),
      }
    );
  }

  // Not ready while the centre's settings are loading, since this computer's copy may be old.
  return { approve, outcomeOf, isBlocked, isReady: !loading };
}
