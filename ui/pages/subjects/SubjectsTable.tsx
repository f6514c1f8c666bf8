import type { ReactNode } from 'react';
import type { SubjectWithRelations } from '../../../host/handlers/subjects.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { hashString } from '../../shell/display/text-hash.ts';
import { StatusBadge, Table } from '../../shell/kit/index.ts';

const COLUMNS = {
  name: 'text',
  grade: 'text',
  teachers: 'text',
  groups: 'number',
  status: 'status',
} as const;
const LEVEL_TONES = ['lavender', 'rose', 'sky', 'mint', 'peach', 'lime'] as const;

const levelChipStyle = (level: string | null) =>
  level ? LEVEL_TONES[hashString(level) % LEVEL_TONES.length] : 'neutral';

interface SubjectsTableProps {
  subjects: SubjectWithRelations[];
  /** What the row's buttons need, where it has no menu. */
  actionsWidth?: number;
  /** A row's cells after name and level: teachers, groups, status, actions. */
  children: (subject: SubjectWithRelations) => ReactNode;
}

export function SubjectsTable({ subjects, actionsWidth, children }: SubjectsTableProps) {
  const t = useVerticalT();
  return (
    <Table
      bare
      columns={{ ...COLUMNS, actions: actionsWidth ?? 'menu' }}
      headOf={column => t(`subjects.table.${column}`)}
    >
      <tbody>
        {subjects.map(subject => (
          <tr key={subject.id}>
            <td className="name">
              <bdi>{subject.name}</bdi>
            </td>
            <td>
              <StatusBadge variant={levelChipStyle(subject.level)}>{subject.level || '—'}</StatusBadge>
            </td>
            {children(subject)}
          </tr>
        ))}
      </tbody>
    </Table>
  );
}
