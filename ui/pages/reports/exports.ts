import type { ReportOverview } from '../../../host/handlers/reports.ts';
import type { VerticalT } from '../../shell/contexts/language.tsx';
import type { CsvCell } from '../../shell/display/csv-text.ts';
import { formatPercent } from './figures.ts';
import type { Reports } from './useReports.ts';

/** What the header's button writes for a tab: every row, whatever the tab's search and filters show. */
export function rowsToExport(
  tab: string,
  reports: Reports | undefined,
  t: VerticalT,
): CsvCell[][] | undefined {
  const { overview, subjects = [], teachers = [], groups = [] } = reports ?? {};
  switch (tab) {
    case 'overview':
      return overview && overviewRows(overview, t);
    case 'subjects':
      return [
        (['subject', 'groups', 'teachers', 'students'] as const).map(name => t(`reports.col.${name}`)),
        ...subjects.map(row => [row.name, row.groups, row.teachers, row.students]),
      ];
    case 'teachers':
      return [
        (['teacher', 'specialization', 'subjects', 'groups', 'students'] as const).map(name =>
          t(`reports.col.${name}`),
        ),
        ...teachers.map(row => [row.name, row.specialization, row.subjects, row.groups, row.students]),
      ];
    case 'groups':
      return [
        GROUP_COLUMNS.map(name => t(`reports.col.${name}`)),
        ...groups.map(row => [
          row.name,
          row.subject,
          row.teacher,
          row.deliveryMode,
          row.capacity,
          row.enrolled,
          formatPercent(row.utilization),
          formatPercent(row.attendanceRate),
        ]),
      ];
  }
}

const GROUP_COLUMNS = [
  'group',
  'subject',
  'teacher',
  'delivery_mode',
  'capacity',
  'enrolled',
  'utilization',
  'attendance_rate',
] as const;

const overviewRows = ({ totals, attendance, bookings }: ReportOverview, t: VerticalT) => [
  [t('reports.kpi.label'), t('reports.kpi.value')],
  [t('reports.kpi.students'), totals.students],
  [t('reports.kpi.teachers'), totals.teachers],
  [t('reports.kpi.subjects'), totals.subjects],
  [t('reports.kpi.groups'), totals.groups],
  [t('reports.kpi.active_subscriptions'), totals.activeSubscriptions],
  [t('reports.kpi.attendance_sessions'), attendance.sessions],
  [t('reports.kpi.attendance_checkins'), attendance.checkins],
  [t('reports.kpi.bookings_total'), bookings.total],
  [t('reports.kpi.bookings_pending'), bookings.pending],
  [t('reports.kpi.bookings_approved'), bookings.approved],
  [t('reports.kpi.bookings_rejected'), bookings.rejected],
  [t('reports.kpi.bookings_cancelled'), bookings.cancelled],
];
