import { toast } from 'sonner';
import { IMAGE_TYPES } from '../../../common/images.ts';
import { type Translate, useLanguage } from '../contexts/language.tsx';
import { useAction } from './operations.ts';

const MOST_MB = 5;

/** The file picker's filter. */
export const IMAGE_ACCEPT = IMAGE_TYPES.join(',');

/** What is wrong with a picked image by its name and size; null when it may be uploaded. */
function validateImageFile({ type, size }: Pick<File, 'type' | 'size'>, t: Translate, mb = MOST_MB) {
  if (!IMAGE_TYPES.includes(type)) return t('common.image.err_type');
  return size > mb * 1024 * 1024 ? t('common.image.err_too_big', { mb }) : null;
}

/** Empty, damaged and renamed files have the right name too. */
const canBeShown = (file: File) =>
  createImageBitmap(file).then(
    bitmap => {
      bitmap.close();
      return true;
    },
    () => false,
  );

interface ImagePickOptions {
  take: (image: File) => unknown;
  tell?: (fault: string) => void;
  mostMb?: number;
}

/** For every field that takes a picture: `take` gets only what can be shown afterwards; the rest is refused at once. */
export function useImagePick({ take, tell = toast.error, mostMb }: ImagePickOptions) {
  const { t } = useLanguage();
  return useAction(async (file: File) => {
    const fault =
      validateImageFile(file, t, mostMb) ?? ((await canBeShown(file)) ? null : t('common.image.err_damaged'));
    if (fault) tell(fault);
    else await take(file);
  });
}
