import { toast } from 'sonner';
import type { Student } from '../../../db/schema/index.ts';
import type { CallFailure } from '../../../host/bridge.ts';
import type { ApprovalAnswers } from '../../../host/lib/booking/approval.ts';
import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useCenterSettings } from '../../shell/data/centre-settings.ts';
import { refuse, useAction, useOperation } from '../../shell/data/operations.ts';
import { isolated } from '../../shell/display/format.ts';
import { cancelBookingUrl } from '../../shell/display/links.ts';
import { useConfirm, useCopy } from '../../shell/kit/index.ts';
import { refuseIfDecided } from './decided.ts';
import { approvalBlockedByPayment } from './payment.ts';
import { isUnsure, markUnsure } from './unsure.ts';

/** Long enough to write the code down or to hand the link on. */
const CODE_SHOWN = { duration: 12_000 };
const LINK_SHOWN = { duration: 15_000 };

/** What a refusal says of an address that nobody has vouched for, and of the children who may be the one. */
type Address = Record<'name' | 'email', string>;
type Child = Pick<Student, 'id' | 'fullName' | 'grade' | 'phone'>;
type Said = Pick<ApprovalAnswers, 'address' | 'child'>;
type Answer = Awaited<ReturnType<typeof api.bookingRequests.approve>>;
export type Approval = ReturnType<typeof useApproval>;

export function useApproval(reload: () => Promise<void>) {
  const t = useVerticalT();
  const { settings, loading } = useCenterSettings();
  const { data: tenant } = useOperation(api.tenants.getCurrent, [], { silent: true });
  const { copy } = useCopy({ silent: true });
  const confirm = useConfirm();
  const isBlocked = (request: ListedRequest) =>
    request.status === 'pending' && approvalBlockedByPayment(request, settings);

  const approve = useAction(
    async (request: ListedRequest) => {
      if (isBlocked(request)) refuse('booking_requests.validation.payment_required');
      const approved = await attempt(request, { address: 'ask', child: 'ask' }).catch(async failure => {
        if (isUnsure(request) && failure.reason !== 'request_decided') throw failure;
        // Somebody else may have dealt with the request.
        await refuseIfDecided(request).finally(reload);
        throw failure;
      });
      if (!approved) return;
      markUnsure(request, false);
      tell(approved, request);
      await reload();
    },
    { failed: 'booking_requests.toast.approve_failed' },
  );

  /** Asks what only the desk can know. Nothing comes of it when the person would rather look into it first. */
  async function attempt(request: ListedRequest, said: Said): Promise<Answer | undefined> {
    const send = (resumes: boolean) => api.bookingRequests.approve(request.id, null, { ...said, resumes });
    try {
      return await send(isUnsure(request)).catch((failure: CallFailure) => {
        if (failure.code !== 'OUTCOME_UNKNOWN') throw failure;
        markUnsure(request, true);
        return send(true);
      });
    } catch (error) {
      const { code, details } = error as CallFailure;
      if (code !== 'CHILD_UNCONFIRMED' && code !== 'ADDRESS_UNCONFIRMED') throw error;
      const answer =
        code === 'CHILD_UNCONFIRMED'
          ? await askWhoItIs(request, details as Child[])
          : await askWhoseAddress(details as Address);
      return answer && attempt(request, { ...said, ...answer });
    }
  }

  async function askWhoItIs({ studentName }: ListedRequest, children: Child[]) {
    let answer: Said | undefined;
    await confirm({
      title: t('booking_requests.child.title', { name: isolated(studentName) }),
      body: t('booking_requests.child.body'),
      choices: [
        ...children.map(({ id, fullName, grade, phone }) => ({
          id,
          text: fullName,
          hint: [grade, phone && isolated(phone)].filter(Boolean).join(' · '),
        })),
        { id: 'new', text: t('booking_requests.child.another') },
      ],
      onChoose(child) {
        answer = { child };
      },
    });
    return answer;
  }

  async function askWhoseAddress({ name, email }: Address) {
    const say = { name: isolated(name), email: isolated(email) };
    let answer: Said | undefined;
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
      careful: true,
    });
    return isTheirs ? ({ address: 'store' } as const) : answer;
  }

  /** Several families are approved one after the other, and each has a code and a link of its own. */
  function tell(approved: Answer, { studentName }: ListedRequest) {
    const { attendanceCode: code, confirmationEmailSent, cancelToken } = approved;
    const named = (text: string) => `${isolated(studentName)}: ${text}`;
    if (code) toast.success(named(t('booking_requests.toast.approved_with_code', { code })), CODE_SHOWN);
    else toast.success(named(t('booking_requests.toast.approved')));
    if (confirmationEmailSent === false)
      toast.warning(named(t('booking_requests.toast.email_failed')), CODE_SHOWN);

    const link = cancelBookingUrl(cancelToken, tenant?.slug ?? '');
    toast(named(t('booking_requests.toast.cancel_link_ready')), {
      ...LINK_SHOWN,
      description: link,
      descriptionClassName: 'truncate [direction:ltr]',
      action: { label: t('common.copy'), onClick: () => copy(link) },
    });
  }

  // Until the centre's settings have come or failed, this computer's copy of them decides nothing.
  return { approve, isBlocked, isReady: !loading };
}
