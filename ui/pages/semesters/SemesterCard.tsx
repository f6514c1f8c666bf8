import { Calendar } from 'lucide-react';
import type { ReactNode } from 'react';
import type { Semester } from '../../../db/schema/index.ts';
import { formatDay } from '../../shell/display/instants.ts';
import { Fact, Ltr, Menu, RecordCard } from '../../shell/kit/index.ts';

interface SemesterCardProps {
  semester: Semester;
  badge: ReactNode;
  /** The items of its menu. */
  children: ReactNode;
}

export const SemesterCard = ({ semester, badge, children }: SemesterCardProps) => (
  <RecordCard title={semester.name} menu={<Menu>{children}</Menu>}>
    <Fact icon={Calendar} end={badge}>
      <Ltr>
        {formatDay(semester.startDate)} – {formatDay(semester.endDate)}
      </Ltr>
    </Fact>
  </RecordCard>
);
