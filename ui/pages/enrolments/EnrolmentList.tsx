import { ArrowLeft } from 'lucide-react';
import { useState } from 'react';
import type { EnrolmentWithRelations } from '../../../host/handlers/subscriptions.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useList } from '../../shell/data/list.ts';
import { formatInstant } from '../../shell/display/instants.ts';
import {
  Button,
  Card,
  FilterPills,
  Filters,
  Pagination,
  SearchField,
  StatusBadge,
  Table,
} from '../../shell/kit/index.ts';
import { EmptyList } from '../../shell/layout/EmptyList.tsx';
import { PAGES } from '../../shell/layout/navigation.ts';
import { type Load, Pending } from '../../shell/layout/Pending.tsx';
import { BookingMenu } from './BookingMenu.tsx';
import { subscriptionStatusStyle, toUiStatus, UI_STATUSES, type UiStatus } from './status.ts';

interface EnrolmentListProps {
  enrolments: Load & { data?: EnrolmentWithRelations[] };
  /** Missing for an archived group without bookings. */
  name?: string;
  /** Rows keep their places until this changes: a booking that was just added stands on top. */
  inPlace: number;
  onChanged: () => unknown;
  onBack: () => void;
}

const COLUMNS = {
  student: { kind: 'person', className: 'name' },
  group: 'text',
  student_phone: 'phone',
  parent_phone: 'phone',
  status: 'status',
  created_at: { kind: 'date', className: 'muted' },
  actions: 'menu',
} as const;

export function EnrolmentList({ enrolments, name = '—', inPlace, onChanged, onBack }: EnrolmentListProps) {
  const t = useVerticalT();
  const [shown, setShown] = useState<UiStatus | 'all'>('all');
  const list = useList(enrolments.data, {
    filter: ({ status }) => shown === 'all' || toUiStatus(status) === shown,
    searchIn: ({ student, group }) => [student?.fullName, student?.phone, student?.parentPhone, group?.name],
    // The menus ask nothing: if a cancelled booking left its place, the next press would end another child's seat.
    inPlace: `${shown} ${inPlace}`,
  });

  return (
    <>
      <div className="flex min-w-0 items-center gap-3">
        {/* Takes the focus, since the button that was pressed is gone. */}
        <Button icon={ArrowLeft} onClick={onBack} autoFocus>
          {t('bookings.back_to_groups')}
        </Button>
        <p className="lines font-medium">{t('bookings.viewing_label', { name })}</p>
      </div>
      <Filters>
        <SearchField {...list.search} placeholder={t('bookings.search_students_placeholder')} />
        <FilterPills
          options={['all', ...UI_STATUSES] as const}
          value={shown}
          onChange={setShown}
          labelOf={status => t(`bookings.status.${status}`)}
        />
      </Filters>
      <Pending operation={enrolments} />
      {enrolments.data && (
        <Card flush title={t('bookings.list_title', { count: list.count })}>
          <Table
            bare
            columns={COLUMNS}
            headOf={column => t(`bookings.table.${column}`)}
            rows={list.paged}
            cellsOf={enrolment => ({
              student: enrolment.student?.fullName,
              group: enrolment.group?.name,
              student_phone: enrolment.student?.phone,
              parent_phone: enrolment.student?.parentPhone,
              status: list.isGone(enrolment) ? (
                <StatusBadge>{t('bookings.toast.deleted')}</StatusBadge>
              ) : (
                <BookingStatus stored={enrolment.status} />
              ),
              created_at: formatInstant(enrolment.createdAt, 'MMM dd, yyyy'),
              actions: !list.isGone(enrolment) && <BookingMenu enrolment={enrolment} onChanged={onChanged} />,
            })}
          />
          {list.found.length === 0 && (
            <EmptyList list={list} icon={PAGES.bookings.icon} title={t('bookings.no_bookings')} />
          )}
        </Card>
      )}
      <Pagination {...list.pager} itemLabel={t('nav.bookings')} />
    </>
  );
}

function BookingStatus({ stored }: { stored: string }) {
  const t = useVerticalT();
  const status = toUiStatus(stored);
  return <StatusBadge {...subscriptionStatusStyle(status)}>{t(`bookings.status.${status}`)}</StatusBadge>;
}
