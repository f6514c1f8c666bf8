import { useRef, useState } from 'react';
import { useLocation } from 'react-router-dom';
import type { ListedRequest } from '../../../host/lib/booking/requests.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useList, useSought, useVisit } from '../../shell/data/list.ts';
import { useOperation } from '../../shell/data/operations.ts';
import { LookAgain } from '../../shell/data/outdated.ts';
import {
  Card,
  EmptyState,
  FilterPills,
  Filters,
  PageHeader,
  Pagination,
  SearchField,
} from '../../shell/kit/index.ts';
import { PAGES } from '../../shell/layout/navigation.ts';
import { Pending } from '../../shell/layout/Pending.tsx';
import { loadQuestions } from './answers.ts';
import { BookingRequestsTable } from './BookingRequestsTable.tsx';
import { PaymentDialog } from './PaymentDialog.tsx';
import { ProofViewer } from './ProofViewer.tsx';
import { RejectDialog } from './RejectDialog.tsx';
import { RequestFigures } from './RequestFigures.tsx';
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
  ].join('\n');

/**
 * Requests that are `shown` stay on the page after a decision, so their new status is loaded too. `shown` is called
 * after the list has come, since it has the user's own decisions by then.
 */
async function load(pending: boolean, shown: () => ListedRequest[]) {
  const [requests, counts] = await Promise.all([
    api.bookingRequests.list({ pending }),
    api.bookingRequests.countByStatus(),
  ]);
  const ids = new Set(requests.map(({ id }) => id));
  const left = shown().filter(({ id }) => !ids.has(id));
  const decided = await Promise.all(left.map(readDecision));
  return { pending, requests: [...requests, ...decided], counts };
}

/** Without a colleague's note, which would move the rows below as the user presses a button there. */
async function readDecision(request: ListedRequest): Promise<ListedRequest> {
  if (request.status !== 'pending') return request;
  const decided = await api.bookingRequests.get(request.id, { proof: false });
  return decided ? { ...request, status: decided.status, lacksMail: decided.lacksMail } : request;
}

export default function BookingRequestsPage() {
  const t = useVerticalT();
  const [filter, setFilter] = useState<(typeof FILTERS)[number]>('pending');
  const visit = useVisit();
  const { state } = useLocation();
  /** A message led to one group's requests. Its name would also find those of colleagues' groups. */
  const [only, setOnly] = useState<{ visit?: string; groupId?: string }>({ visit, groupId: state?.groupId });
  const groupId = only.visit === visit ? only.groupId : undefined;
  const [rejectedId, setRejectedId] = useState<string>();
  const [paidId, setPaidId] = useState<string>();
  const [proofOf, setProofOf] = useState<ListedRequest>();

  const pending = filter === 'pending';
  /** The requests that were loaded last with the same `pending`. */
  const shown = useRef<ListedRequest[]>([]);
  const loaded = useOperation(() => load(pending, () => shown.current), [pending], {
    failed: 'booking_requests.toast.load_failed',
    silent: true,
    keepPrevious: true,
  });
  shown.current = (loaded.data?.pending === pending && loaded.data.requests) || [];
  // While the others are loading, the pending ones alone would look as if there were no others.
  const requests = loaded.data?.pending && !pending ? undefined : loaded.data?.requests;
  const list = useList(requests, {
    searchIn,
    filter: ({ status, group }) =>
      (filter === 'all' || status === filter) && (!groupId || group?.id === groupId),
    pageSize: 10,
    sought: useSought(),
    inPlace: filter,
  });
  function search(text: string) {
    setOnly({});
    list.search.onChange(text);
  }
  const { data: questions } = useOperation(loadQuestions, [], { silent: true });
  /** Before the list is reloaded, when the user may be pressing the next row's button. */
  const showDecision = ({ id }: ListedRequest, decision: Partial<ListedRequest>) =>
    loaded.setData(last => ({
      ...last,
      requests: last.requests.map(row => (row.id === id ? { ...row, ...decision } : row)),
    }));
  const approval = useApproval({ reload: loaded.reload, show: showDecision });

  if (!loaded.data) return <Pending operation={loaded} />;
  // A dialog closes if the reloaded list shows that a colleague has decided.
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
        <SearchField
          value={list.search.value}
          onChange={search}
          placeholder={t('booking_requests.search_placeholder')}
        />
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
            <>
              {list.search.value && <LookAgain />}
              <EmptyState icon={PAGES.bookingRequests.icon} title={t('booking_requests.empty')} />
            </>
          )}
        </Card>
      )}
      <Pagination {...list.pager} itemLabel={t('nav.booking_requests')} />

      {rejected && (
        <RejectDialog
          request={rejected}
          onRejected={reviewNote => {
            showDecision(rejected, { status: 'rejected', reviewNote });
            loaded.reload();
          }}
          onClose={() => setRejectedId(undefined)}
        />
      )}
      {paid && (
        <PaymentDialog
          request={paid}
          onViewProof={() => setProofOf(paid)}
          onSaved={loaded.reload}
          onClose={() => setPaidId(undefined)}
        />
      )}
      {proofOf && <ProofViewer request={proofOf} onClose={() => setProofOf(undefined)} />}
    </>
  );
}
