import type { Semester } from '../../../db/schema/index.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import {
  Details,
  Dialog,
  DialogBody,
  DialogContent,
  DialogHeader,
  DialogTitle,
  Ltr,
} from '../../shell/kit/index.ts';

export function SemesterDetails({ semester, onClose }: { semester: Semester; onClose: () => void }) {
  const t = useVerticalT();
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('semesters.details.title')}</DialogTitle>
        </DialogHeader>
        <DialogBody>
          <Details
            facts={[
              [t('semesters.details.name'), semester.name],
              [t('semesters.details.from'), <Ltr key="from">{semester.startDate}</Ltr>],
              [t('semesters.details.to'), <Ltr key="to">{semester.endDate}</Ltr>],
              [
                t('semesters.details.status'),
                t(semester.status === 'active' ? 'common.active' : 'common.inactive'),
              ],
            ]}
          />
        </DialogBody>
      </DialogContent>
    </Dialog>
  );
}
