import { textOrNull } from '../../../common/input.ts';
import { scheduledSlot } from '../../../common/occurrences.ts';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { type LessonChangeProps, SlotLine, showStored } from './lesson-change.tsx';
import { NOTICE_DEFAULTS, NoticeDialog, noticeSummary } from './NoticeDialog.tsx';

export function CancelLessonDialog({ occurrence, onChanged, onClose }: LessonChangeProps) {
  const form = useForm({
    initial: NOTICE_DEFAULTS,
    save: ({ reason, notify }) =>
      showStored(
        api.lessons.cancel({
          ...scheduledSlot(occurrence),
          reason: textOrNull(reason),
          refundable: false,
          notify,
        }),
        onChanged,
      ),
    done: answer => noticeSummary(answer.notification, occurrence),
    failed: 'schedule.cancel.err_generic',
    codes: { LESSON_OVERRIDE_EXISTS: 'schedule.cancel.err_already' },
    close: onClose,
    after: onChanged,
  });

  return (
    <NoticeDialog
      change="cancel"
      form={form}
      groupName={occurrence.groupName}
      summary={
        <>
          <SlotLine occurrence={occurrence} />
          <p>{occurrence.teacherName}</p>
        </>
      }
    />
  );
}
