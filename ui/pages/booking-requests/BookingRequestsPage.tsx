import { useState } from 'react';
import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useUser } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { useList } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { Card, FilterPills, Filters, PageHeader, Pagination, SearchField } from '../../shell/kit/index.ts';
import { EmptyList } from '../../shell/layout/EmptyList.tsx';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { loadQuestions } from './answers.ts';
import { BookingRequestsTable } from './BookingRequestsTable.tsx';
import { PaymentDialog } from './PaymentDialog.tsx';
import { ProofViewer } from './ProofViewer.tsx';
import { RejectDialog } from './RejectDialog.tsx';
import { RequestFigures } from './RequestFigures.tsx';
import { isUnsure, loadUnsure } from './unsure.ts';
import { useApproval } from './useApproval.ts';

const FILTERS = ['all', 'pending', 'approved', 'rejected', 'cancelled'] as const;

const searchIn = (request: ListedRequest) =>
  [
    request.studentName,
    request.studentPhone,
    request.parentPhone,
    request.subject?.name,
    request.group?.name,
    request.status,
    request.paymentMethod,
    request.paymentStatus,
    request.paymentReference,
  ].join(' ');

/** Those that wait for a decision, or whose family waits for its code, are there at once. All others are fetched when somebody wants to see them. */
async function load(pending: boolean, userId?: string) {
  const [requests, counts, unsure] = await Promise.all([
    api.bookingRequests.list({ pending }),
    api.bookingRequests.countByStatus(),
    pending ? loadUnsure(userId) : [],
  ]);
  return { pending, requests: [...unsure, ...requests], counts };
}

export default function BookingRequestsPage() {
  const t = useVerticalT();
  const user = useUser();
  const [filter, setFilter] = useState<(typeof FILTERS)[number]>('pending');
  const [rejectedId, setRejectedId] = useState<string>();
  const [paidId, setPaidId] = useState<string>();
  const [proofOf, setProofOf] = useState<ListedRequest>();

  const pending = filter === 'pending';
  const loaded = useOperation(() => load(pending, user?.id), [pending, user], {
    failed: 'booking_requests.toast.load_failed',
    silent: true,
    keepPrevious: true,
  });
  // While the others are on their way, the pending ones alone would say that there are none.
  const requests = loaded.data?.pending && !pending ? undefined : loaded.data?.requests;
  const list = useList(requests, {
    searchIn,
    filter: request => filter === 'all' || request.status === filter || (pending && isUnsure(request)),
    pageSize: 10,
  });
  const { data: questions } = useOperation(loadQuestions, [], { silent: true });
  const approval = useApproval(loaded.reload);

  if (!loaded.data) return <Pending operation={loaded} />;
  // Gone as soon as the list says that somebody else has decided.
  const undecided = requests?.filter(({ status }) => status === 'pending');
  const rejected = undecided?.find(({ id }) => id === rejectedId);
  const paid = undecided?.find(({ id }) => id === paidId);
  return (
    <>
      <PageHeader
        icon={PAGES.bookingRequests.icon}
        tone={PAGES.bookingRequests.accent}
        title={t('booking_requests.page_title')}
        subtitle={t('booking_requests.page_subtitle')}
      />
      <RequestFigures counts={loaded.data.counts} />
      <Filters>
        <SearchField {...list.search} placeholder={t('booking_requests.search_placeholder')} />
        <FilterPills
          options={FILTERS}
          value={filter}
          onChange={setFilter}
          labelOf={name => t(`booking_requests.filter.${name}`)}
        />
      </Filters>
      <Pending operation={{ ...loaded, data: requests }} />
      {requests && (
        <Card flush title={t('booking_requests.list_title', { count: list.found.length })}>
          <BookingRequestsTable
            requests={list.paged}
            questions={questions}
            approval={approval}
            onReject={({ id }) => setRejectedId(id)}
            onReviewPayment={({ id }) => setPaidId(id)}
            onViewProof={setProofOf}
          />
          {list.found.length === 0 && (
            <EmptyList list={list} icon={PAGES.bookingRequests.icon} title={t('booking_requests.empty')} />
          )}
        </Card>
      )}
      <Pagination {...list.pager} />

      {rejected && (
        <RejectDialog request={rejected} onSaved={loaded.reload} onClose={() => setRejectedId(undefined)} />
      )}
      {paid && (
        <PaymentDialog
          request={paid}
          onViewProof={() => setProofOf(paid)}
          onSaved={loaded.reload}
          onClose={() => setPaidId(undefined)}
        />
      )}
      {proofOf && <ProofViewer requestId={proofOf.id} onClose={() => setProofOf(undefined)} />}
    </>
  );
}
