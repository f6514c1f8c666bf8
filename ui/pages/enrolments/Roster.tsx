import type { GroupWithRelations } from '../../../host/handlers/groups.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useList } from '../../shell/data/list.ts';
import { isolated } from '../../shell/display/format.ts';
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  EmptyState,
  SearchField,
  Skeleton,
} from '../../shell/kit/index.ts';
import { SeatsBar } from '../groups/index.ts';
import { type EnrolledStudent, searchTextOf } from './useRosters.ts';

const ON_CARD = 5;
/** Two lines and the gap below them, in pixels. */
const STUDENT_HEIGHT = 48;

interface RosterProps {
  group: GroupWithRelations;
  /** Undefined while they load. */
  students?: EnrolledStudent[];
  onViewAll: () => void;
}

/** Lists the latest students on a group's card. */
export function Roster({ group, students, onViewAll }: RosterProps) {
  const t = useVerticalT();
  const { occupancyCount: count, capacity: total } = group;
  const more = (students?.length ?? count) - ON_CARD;
  return (
    <li className="mt-2 grid grid-cols-1 gap-2 border-line border-t pt-3">
      <p className="font-medium">{t('bookings.students_count', { count, total })}</p>
      <SeatsBar group={group} />
      {count === 0 && <p className="faint">{t('bookings.no_students_yet')}</p>}
      {count > 0 && !students && <Skeleton height={Math.min(count, ON_CARD) * STUDENT_HEIGHT - 8} />}
      {students?.slice(0, ON_CARD).map(student => (
        <RosterStudent key={student.id} student={student} />
      ))}
      {more > 0 && (
        <p className="muted flex items-center justify-between text-sm">
          {t('bookings.more_count', { count: more })}
          <Button variant="link" size="sm" disabled={!students} onClick={onViewAll}>
            {t('bookings.view_all')}
          </Button>
        </p>
      )}
    </li>
  );
}

function RosterStudent({ student: { fullName, phone, parentPhone } }: { student: EnrolledStudent }) {
  const t = useVerticalT();
  const parent = isolated(parentPhone || '—');
  const phones = phone
    ? t('bookings.parent_and_student_inline', { parent, student: isolated(phone) })
    : t('bookings.parent_inline', { parent });
  return (
    <div className="min-w-0 break-inside-avoid">
      <p className="lines">
        <bdi>{fullName}</bdi>
      </p>
      <p className="muted num truncate text-xs" title={phones}>
        {phones}
      </p>
    </div>
  );
}

interface RosterDialogProps {
  name: string;
  students?: EnrolledStudent[];
  onClose: () => void;
}

export function RosterDialog({ name, students, onClose }: RosterDialogProps) {
  const t = useVerticalT();
  const list = useList(students, { searchIn: searchTextOf });
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent allowEscapeClose allowOutsideClose>
        <DialogHeader>
          <DialogTitle>{t('bookings.students_modal.title', { name })}</DialogTitle>
          <DialogDescription>{t('bookings.students_modal.subtitle')}</DialogDescription>
        </DialogHeader>
        <DialogBody>
          <SearchField {...list.search} placeholder={t('bookings.students_modal.search_placeholder')} />
          {/* Fixed height, so that the dialog doesn't move while a search shortens the list. */}
          <section
            className="printed grid content-start gap-2 not-print:h-102 not-print:overflow-y-auto"
            aria-label={t('nav.students')}
            // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it
            tabIndex={0}
          >
            <h2 className="not-print:hidden">{t('bookings.students_modal.title', { name })}</h2>
            {list.found.map(student => (
              <RosterStudent key={student.id} student={student} />
            ))}
            {list.found.length === 0 && <EmptyState title={t('bookings.students_modal.empty')} />}
          </section>
        </DialogBody>
        <DialogFooter>
          <Button onClick={onClose}>{t('common.close')}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
