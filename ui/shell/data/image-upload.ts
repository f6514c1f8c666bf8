import type { Translate } from '../contexts/language.tsx';

const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/jpg', 'image/webp', 'image/gif'];
const MOST_MB = 5;

/** The file picker's filter. */
export const IMAGE_ACCEPT = IMAGE_TYPES.join(',');

/** What is wrong with a picked image; null when it may be uploaded. */
export function validateImageFile({ type, size }: Pick<File, 'type' | 'size'>, t: Translate) {
  if (!IMAGE_TYPES.includes(type)) return t('common.image.err_type');
  return size > MOST_MB * 1024 * 1024 ? t('common.image.err_too_big', { mb: MOST_MB }) : null;
}
