import { today } from '../../../common/day.ts';
import { textOrNull } from '../../../common/input.ts';
import { scheduledSlot } from '../../../common/occurrences.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { useForm } from '../../shell/data/form.ts';
import { type LessonChangeProps, SlotLine, showStored } from './lesson-change.tsx';
import { NOTICE_DEFAULTS, NoticeDialog, tellChange } from './NoticeDialog.tsx';

export function CancelLessonDialog({ occurrence, onStored, onChanged, onClose }: LessonChangeProps) {
  const t = useVerticalT();
  const wantsNotice = ({ notify }: typeof NOTICE_DEFAULTS) => notify ?? occurrence.originalDate >= today();
  const form = useForm({
    initial: NOTICE_DEFAULTS,
    save: values =>
      showStored(
        api.lessons.cancel({
          ...scheduledSlot(occurrence),
          reason: textOrNull(values.reason),
          refundable: false,
          notify: wantsNotice(values),
        }),
        onStored,
      ),
    done: (answer, values) => tellChange(answer, occurrence, wantsNotice(values), t),
    failed: 'schedule.cancel.err_generic',
    codes: { LESSON_OVERRIDE_EXISTS: 'schedule.cancel.err_already' },
    close: onClose,
    after: onChanged,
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
