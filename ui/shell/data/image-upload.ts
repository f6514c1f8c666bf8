import { toast } from 'sonner';
import { IMAGE_TYPES } from '../../../common/images.ts';
import { type Translate, useLanguage } from '../contexts/language.tsx';
import { useAction } from './operations.ts';
import { scaled } from './scaled.ts';

const MOST_MB = 5;

export const IMAGE_ACCEPT = IMAGE_TYPES.join(',');

/** Returns what is wrong with the file's type or size, or null. */
function validateImageFile({ type, size }: Pick<File, 'type' | 'size'>, t: Translate, mb = MOST_MB) {
  if (!IMAGE_TYPES.includes(type)) return t('common.image.err_type');
  return size > mb * 1024 * 1024 ? t('common.image.err_too_big', { mb }) : null;
}

/** Tries to decode the file: its type only depends on its name, even if it is empty, damaged or no image. */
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

/** `take` gets only images that can be displayed, large photos scaled down. For other files, `tell` gets the fault. */
export function useImagePick({ take, tell = toast.error, mostMb }: ImagePickOptions) {
  const { t } = useLanguage();
  return useAction(async (picked: File) => {
    const file = await scaled(picked);
    const fault =
      validateImageFile(file, t, mostMb) ?? ((await canBeShown(file)) ? null : t('common.image.err_damaged'));
    if (fault) tell(fault);
    else await take(file);
  });
}
