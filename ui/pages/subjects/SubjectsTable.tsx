import type { ReactNode } from 'react';
import type { SubjectWithRelations } from '../../../host/handlers/subjects.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { namesById } from '../../shell/display/tell-apart.ts';
import { hashString } from '../../shell/display/text-hash.ts';
import { StatusBadge, Table } from '../../shell/kit/index.ts';

const COLUMNS = {
  name: 'name',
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
  /** Also those on other pages: courses with the same name add their codes. */
  all: SubjectWithRelations[];
  /** Needed if the rows have buttons instead of a menu. */
  actionsWidth?: number;
  cellsOf: (subject: SubjectWithRelations) => {
    [N in Exclude<keyof typeof COLUMNS, 'name' | 'grade'> | 'actions']: ReactNode;
  };
}

export function SubjectsTable({ subjects, all, actionsWidth, cellsOf }: SubjectsTableProps) {
  const t = useVerticalT();
  // What was just restored or deleted stays on the page, but is no longer among all.
  const names = namesById(
    [...all, ...subjects].map(({ id, name, courseCode }) => ({ id, name, courseCode })),
  );
  return (
    <Table
      bare
      columns={{ ...COLUMNS, actions: { kind: 'menu', width: actionsWidth } }}
      headOf={column => t(`subjects.table.${column}`)}
      rows={subjects}
      cellsOf={subject => ({
        name: names.get(subject.id) ?? subject.name,
        grade: <StatusBadge variant={levelChipStyle(subject.level)}>{subject.level || '—'}</StatusBadge>,
        ...cellsOf(subject),
      })}
    />
  );
}
