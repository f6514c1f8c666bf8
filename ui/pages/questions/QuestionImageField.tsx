/*
 * Shows a question's image with a button to remove it, or a drop zone to add one. Which of the two
 * appears depends only on `imagePath`, which the parent owns. Uploading and removing take effect
 * in storage first; then `onChange` passes on the new path or null, and the parent's redraw
 * switches the view.
 */
import { ImagePlus, X } from 'lucide-react';
import type { Ref } from 'react';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { IMAGE_ACCEPT, useImagePick } from '../../shell/data/image-upload.ts';
import { useAction } from '../../shell/data/operations.ts';
import { publicObjectUrl, uploadQuestionImageFile } from '../../shell/data/pictures.ts';
import { cx, DropZone, IconButton } from '../../shell/kit/index.ts';
import type { Source } from './sources.ts';

/** White background: most diagrams are black lines on a transparent one. */
export const QuestionImage = ({ path, small }: { path: string | null; small?: boolean }) =>
  path && (
    <img
      src={publicObjectUrl(path)}
      alt=""
      loading="lazy"
      className={cx(
        'w-fit rounded-md border border-line bg-white object-contain',
        small ? 'max-h-12 max-w-20' : 'max-h-56 min-h-12 min-w-12',
      )}
    />
  );

interface QuestionImageFieldProps {
  /**
   * Goes to the drop zone, so it is empty while an image is shown.
   */
  ref?: Ref<HTMLButtonElement>;
  source: Source;
  questionId: string;
  imagePath: string | null;
  /**
   * Called only after the upload or removal has succeeded. The parent must feed the path back as
   * `imagePath`, or the view stays as it was.
   */
  onChange: (path: string | null) => void;
}

export function QuestionImageField({
  ref,
  source,
  questionId,
  imagePath,
  onChange,
}: QuestionImageFieldProps) {
  const { t } = useLanguage();
  const upload = useAction((file: File) => uploadQuestionImageFile(source, questionId, file), {
    failed: 'exams.questions.image.err_upload',
    after: ({ path }) => onChange(path),
  });
  // Names the question, not the path, so it needs no knowledge of the file that is stored.
  const remove = useAction(() => api.storage.deleteQuestionImage({ source, questionId }), {
    failed: 'exams.questions.image.err_remove',
    after: () => onChange(null),
  });
  // Passes the picked file on to `upload`. The drop zone takes its busy state from here.
  const pick = useImagePick({ take: upload });

  // An empty path counts as no image, like null.
  if (!imagePath) {
    return (
      <DropZone
        ref={ref}
        compact
        accept={IMAGE_ACCEPT}
        icon={ImagePlus}
        label={t('exams.questions.image.add')}
        hint={t('exams.questions.image.drag_hint')}
        busy={pick.busy}
        onPick={pick}
      />
    );
  }
  return (
    <div className="relative w-fit">
      <QuestionImage path={imagePath} />
      <IconButton
        icon={X}
        label={t('exams.questions.image.remove')}
        variant="outline"
        size="sm"
        className="absolute -end-2 -top-2 rounded-full bg-surface"
        busy={remove.busy}
        onClick={() => remove()}
      />
    </div>
  );
}
