import { today } from '../../../common/day.ts';
import { textOrNull } from '../../../common/input.ts';
import { type Occurrence, scheduledSlot } from '../../../common/occurrences.ts';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { type LessonChangeProps, SlotLine } from './lesson-change.tsx';
import { NOTICE_DEFAULTS, NoticeDialog } from './NoticeDialog.tsx';
import { useTellOutcome } from './outcome.ts';

export function CancelLessonDialog({ occurrence, onChanged, onClose }: LessonChangeProps) {
  const isOver = occurrence.originalDate < today();
  const wantsNotice = ({ notify }: typeof NOTICE_DEFAULTS) => notify ?? !isOver;
  const tellOutcome = useTellOutcome(occurrence);
  const form = useForm({
    initial: NOTICE_DEFAULTS,
    stored: isOver
      ? async () => ({ ...NOTICE_DEFAULTS, notify: await isExpectedLater(occurrence) })
      : undefined,
    async save(values) {
      const notify = wantsNotice(values);
      const { override } = await api.lessons.cancel({
        ...scheduledSlot(occurrence),
        reason: textOrNull(values.reason),
        refundable: false,
        notify,
        withoutWaiting: true,
      });
      // `after` gets the values of the press, which may be older than the loaded ones.
      return { override, notify };
    },
    failed: 'schedule.cancel.err_generic',
    codes: { LESSON_OVERRIDE_EXISTS: 'schedule.cancel.err_already' },
    close: onClose,
    after({ override, notify }) {
      tellOutcome(override, notify);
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

/** The lesson had been moved, and a family may still expect it on a day to come. */
async function isExpectedLater(occurrence: Occurrence) {
  const { groupId, originalDate } = scheduledSlot(occurrence);
  const { misled } = await api.lessons.listMisled({ groupId, originalDate });
  return misled.length > 0;
}
