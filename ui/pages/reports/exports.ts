import type { ReportOverview } from '../../../host/handlers/reports.ts';
import type { VerticalT } from '../../shell/contexts/language.tsx';
import { type CsvRows, sheetOf } from '../../shell/display/csv-text.ts';
import { formatPercent } from './figures.ts';
import type { Reports } from './useReports.ts';

/** All rows of a tab, regardless of its search and filters. */
export function rowsToExport(tab: string, reports: Reports | undefined, t: VerticalT): CsvRows | undefined {
  const { overview, subjects = [], teachers = [], groups = [] } = reports ?? {};
  switch (tab) {
    case 'overview':
      return overview && overviewRows(overview, t);
    case 'subjects':
      return sheetOf(subjects, [
        [t('reports.col.subject'), row => row.name],
        [t('reports.col.groups'), row => row.groups],
        [t('reports.col.teachers'), row => row.teachers],
        [t('reports.col.students'), row => row.students],
      ]);
    case 'teachers':
      return sheetOf(teachers, [
        [t('reports.col.teacher'), row => row.name],
        [t('reports.col.specialization'), row => row.specialization],
        [t('reports.col.subjects'), row => row.subjects],
        [t('reports.col.groups'), row => row.groups],
        [t('reports.col.students'), row => row.students],
      ]);
    case 'groups':
      return sheetOf(groups, [
        [t('reports.col.group'), row => row.name],
        [t('reports.col.subject'), row => row.subject],
        [t('reports.col.teacher'), row => row.teacher],
        [t('reports.col.delivery_mode'), row => row.deliveryMode],
        [t('reports.col.capacity'), row => row.capacity],
        [t('reports.col.enrolled'), row => row.enrolled],
        [t('reports.col.utilization'), row => formatPercent(row.utilization)],
        [t('reports.col.attendance_rate'), row => formatPercent(row.attendanceRate)],
      ]);
  }
}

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
