import { today } from '../../../common/day.ts';
import { textOrNull } from '../../../common/input.ts';
import { scheduledSlot } from '../../../common/occurrences.ts';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { type LessonChangeProps, SlotLine } from './lesson-change.tsx';
import { NOTICE_DEFAULTS, NoticeDialog } from './NoticeDialog.tsx';
import { useTellOutcome } from './outcome.ts';

export function CancelLessonDialog({ occurrence, onChanged, onClose }: LessonChangeProps) {
  const wantsNotice = ({ notify }: typeof NOTICE_DEFAULTS) => notify ?? occurrence.originalDate >= today();
  const tellOutcome = useTellOutcome(occurrence);
  const form = useForm({
    initial: NOTICE_DEFAULTS,
    save: values =>
      api.lessons.cancel({
        ...scheduledSlot(occurrence),
        reason: textOrNull(values.reason),
        refundable: false,
        notify: wantsNotice(values),
        withoutWaiting: true,
      }),
    failed: 'schedule.cancel.err_generic',
    codes: { LESSON_OVERRIDE_EXISTS: 'schedule.cancel.err_already' },
    close: onClose,
    after({ override }, values) {
      tellOutcome(override, wantsNotice(values));
      return onChanged();
    },
  });

  return (
    <NoticeDialog
      change="cancel"
      form={form}
      occurrence={occurrence}
      notify={wantsNotice(form.values)}
      summary={
        <>
          <SlotLine occurrence={occurrence} />
          <p>{occurrence.teacherName}</p>
        </>
      }
    />
  );
}
