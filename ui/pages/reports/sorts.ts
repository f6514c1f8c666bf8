import type { GroupReportRow } from '../../../host/handlers/reports.ts';
import { orderBy } from '../../shell/data/list.ts';

/** The fields that the rows of subjects and teachers have in common. */
export interface RowWithCounts {
  name: string;
  students: number;
  groups: number;
}

export const COUNT_SORTS = {
  students_desc: orderBy<RowWithCounts>(row => row.students, 'desc'),
  students_asc: orderBy<RowWithCounts>(row => row.students),
  groups_desc: orderBy<RowWithCounts>(row => row.groups, 'desc'),
  name_asc: orderBy<RowWithCounts>(row => row.name),
};

export const GROUP_SORTS = {
  occupancy_desc: orderBy<GroupReportRow>(row => row.utilization, 'desc'),
  occupancy_asc: orderBy<GroupReportRow>(row => row.utilization),
  attendance_desc: orderBy<GroupReportRow>(row => row.attendanceRate, 'desc'),
  attendance_asc: orderBy<GroupReportRow>(row => row.attendanceRate),
  sessions_desc: orderBy<GroupReportRow>(row => row.sessions, 'desc'),
  name_asc: orderBy<GroupReportRow>(row => row.name),
};
