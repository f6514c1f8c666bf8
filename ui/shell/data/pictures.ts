import { addresses } from './addresses.ts';
import { api } from './api.ts';

const BUNDLED = 'bundled:';

export async function uploadTeacherAvatarFile(teacherId: string, file: File) {
  const { teacher, url } = await api.storage.uploadTeacherAvatar({ teacherId, ...(await contentOf(file)) });
  return { url, path: teacher.imagePath ?? '' };
}

export async function uploadQuestionImageFile(source: 'exam' | 'bank', questionId: string, file: File) {
  const image = { source, questionId, ...(await contentOf(file)) };
  const { imagePath, url } = await api.storage.uploadQuestionImage(image);
  return { url, path: imagePath };
}

async function contentOf(file: File) {
  return {
    fileName: file.name,
    contentType: file.type || 'application/octet-stream',
    bytes: new Uint8Array(await file.arrayBuffer()),
  };
}

/** The address of a teacher's picture, which is in the storage or one of the application's own files. */
export function resolveStorageUrl(path: string | null | undefined) {
  if (!path?.startsWith(BUNDLED)) return publicObjectUrl(path);
  const file = withoutLeadingSlash(path.slice(BUNDLED.length));
  return `/${file.split('/').map(encodeURIComponent).join('/')}`;
}

export function publicObjectUrl(path: string | null | undefined) {
  const base = addresses.R2_PUBLIC_URL;
  return path && base ? `${base}/${withoutLeadingSlash(path)}` : '';
}

const withoutLeadingSlash = (path: string) => path.replace(/^\//, '');
