import { toast } from 'sonner';
import { IMAGE_TYPES } from '../../../common/images.ts';
import { type Translate, useLanguage } from '../contexts/language.tsx';
import { useAction } from './operations.ts';

const MOST_MB = 5;

export const IMAGE_ACCEPT = IMAGE_TYPES.join(',');

/** Returns what is wrong with the file's type or size, or null. */
function validateImageFile({ type, size }: Pick<File, 'type' | 'size'>, t: Translate, mb = MOST_MB) {
  if (!IMAGE_TYPES.includes(type)) return t('common.image.err_type');
  return size > mb * 1024 * 1024 ? t('common.image.err_too_big', { mb }) : null;
}

interface ImagePickOptions {
  take: (image: File) => unknown;
  tell?: (fault: string) => void;
  mostMb?: number;
}

/** `take` gets only images of a usual type and size. For other files, `tell` gets the fault. */
export function useImagePick({ take, tell = toast.error, mostMb }: ImagePickOptions) {
  const { t } = useLanguage();
  return useAction(async (file: File) => {
    const fault = validateImageFile(file, t, mostMb);
    if (fault) tell(fault);
    else await take(file);
  });
}
