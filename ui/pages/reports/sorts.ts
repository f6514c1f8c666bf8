import type { GroupReportRow } from '../../../host/handlers/reports.ts';
import { orderBy } from '../../shell/data/list.ts';

/** What the row of a subject and that of a teacher have in common. */
export interface Load {
  name: string;
  students: number;
  groups: number;
}

export const LOAD_SORTS = {
  students_desc: orderBy<Load>(row => row.students, 'desc'),
  students_asc: orderBy<Load>(row => row.students),
  groups_desc: orderBy<Load>(row => row.groups, 'desc'),
  name_asc: orderBy<Load>(row => row.name),
};

export const GROUP_SORTS = {
  occupancy_desc: orderBy<GroupReportRow>(row => row.utilization, 'desc'),
  occupancy_asc: orderBy<GroupReportRow>(row => row.utilization),
  attendance_desc: orderBy<GroupReportRow>(row => row.attendanceRate, 'desc'),
  attendance_asc: orderBy<GroupReportRow>(row => row.attendanceRate),
  sessions_desc: orderBy<GroupReportRow>(row => row.sessions, 'desc'),
  name_asc: orderBy<GroupReportRow>(row => row.name),
};
