import { Pencil, Trash2 } from 'lucide-react';
import { Link, useNavigate } from 'react-router-dom';
import type { Student } from '../../../db/schema/index.ts';
import type { ActiveEnrolment } from '../../../host/lib/students/profile.ts';
import { useLanguage, useVerticalT } from '../../shell/contexts/language.tsx';
import { joinedName } from '../../shell/data/options.ts';
import { withBranch } from '../../shell/display/tell-apart.ts';
import {
  Checkbox,
  Ltr,
  Menu,
  MenuItem,
  Skeleton,
  Table,
  Tooltip,
  type useSelection,
} from '../../shell/kit/index.ts';

interface StudentsTableProps {
  students: Student[];
  /** Keyed by student id. Missing while they load. */
  enrolments?: Record<string, ActiveEnrolment[]>;
  /** Given in select mode. */
  selection?: ReturnType<typeof useSelection>;
  onEdit: (student: Student) => void;
  onDelete: (student: Student) => void;
}

const COLUMNS = {
  name: { kind: 'person', className: 'name' },
  student_phone: 'phone',
  parent_phone: 'phone',
  parent_email: { kind: 'address', className: 'muted' },
  grade: { kind: 'text', width: 160 },
  groups: 'number',
  actions: 'menu',
} as const;

export function StudentsTable({ students, enrolments, selection, onEdit, onDelete }: StudentsTableProps) {
  const t = useVerticalT();
  const navigate = useNavigate();

  function clickRow({ id }: Student) {
    if (selection) selection.toggle(id);
    else navigate(`/students/${id}`);
  }

  return (
    <Table
      columns={{ box: selection && 'box', ...COLUMNS }}
      headOf={column =>
        column === 'box'
          ? selection && (
              <Checkbox
                {...selection.boxOf(students.map(({ id }) => id))}
                aria-label={t('students.toolbar.select_all_visible')}
              />
            )
          : t(`students.table.${column}`)
      }
      rows={students}
      isSelected={selection && (({ id }) => selection.has(id))}
      onRowClick={clickRow}
      cellsOf={student => ({
        box: selection && <Checkbox {...selection.boxOf([student.id])} aria-label={student.fullName} />,
        name: selection ? (
          student.fullName
        ) : (
          <Link to={`/students/${student.id}`} dir="auto">
            {student.fullName || '—'}
          </Link>
        ),
        student_phone: student.phone,
        parent_phone: student.parentPhone,
        parent_email: <Ltr>{student.email}</Ltr>,
        grade: student.grade,
        groups: enrolments ? (
          <GroupsBadge enrolments={enrolments[student.id]} />
        ) : (
          <Skeleton width={26} height={20} />
        ),
        actions: (
          <Menu>
            <MenuItem icon={Pencil} onSelect={() => onEdit(student)}>
              {t('common.edit')}
            </MenuItem>
            <MenuItem icon={Trash2} danger onSelect={() => onDelete(student)}>
              {t('common.delete')}
            </MenuItem>
          </Menu>
        ),
      })}
    />
  );
}

function GroupsBadge({ enrolments }: { enrolments?: ActiveEnrolment[] }) {
  const { isRTL } = useLanguage();
  const t = useVerticalT();
  if (!enrolments) return null;
  const lines = enrolments.map(({ groupId, groupName: name, branch, subjectName, semester }) => (
    <p key={groupId}>
      <bdi>{subjectName ?? '—'}</bdi> {isRTL ? '←' : '→'}{' '}
      <bdi>{joinedName({ ...withBranch({ name, branch }), semester }, t)}</bdi>
    </p>
  ));
  return (
    <Tooltip text={lines}>
      <span className="badge tone-info num">{enrolments.length}</span>
    </Tooltip>
  );
}
