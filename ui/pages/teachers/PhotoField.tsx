import { ImagePlus } from 'lucide-react';
import { type Ref, useEffect, useState } from 'react';
import { toast } from 'sonner';
import { type PlainKey, useLanguage, type VerticalT } from '../../shell/contexts/language.tsx';
import { errToMessage } from '../../shell/data/errors.ts';
import { IMAGE_ACCEPT, useImagePick } from '../../shell/data/image-upload.ts';
import { resolveStorageUrl, uploadTeacherAvatarFile } from '../../shell/data/pictures.ts';
import { FileButton } from '../../shell/kit/index.ts';

interface PhotoFieldProps {
  ref?: Ref<HTMLButtonElement>;
  value: File | undefined;
  onChange: (file: File) => void;
  storedPath?: string | null;
  texts: Record<'caption' | 'subcaption' | 'button', PlainKey>;
}

export function PhotoField({ ref, value, onChange, storedPath, texts }: PhotoFieldProps) {
  const { t } = useLanguage();
  const address = useFileAddress(value) ?? resolveStorageUrl(storedPath);
  const pick = useImagePick({ take: onChange });

  return (
    <div className="grid w-40 flex-none gap-2">
      <div className="size-40 overflow-hidden rounded-lg border border-line bg-surface-2">
        {address ? (
          <img className="size-full object-cover" src={address} alt={t('common.preview')} />
        ) : (
          <div className="grid size-full place-content-center justify-items-center gap-1 p-2 text-center">
            <ImagePlus className="icon-lg text-ink-3" />
            <p className="font-medium text-sm">{t(texts.caption)}</p>
            <p className="hint">{t(texts.subcaption)}</p>
          </div>
        )}
      </div>
      <FileButton ref={ref} accept={IMAGE_ACCEPT} onPick={pick} busy={pick.busy}>
        {t(texts.button)}
      </FileButton>
    </div>
  );
}

function useFileAddress(file?: File) {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    if (!file) return;
    const made = URL.createObjectURL(file);
    setAddress(made);
    return () => URL.revokeObjectURL(made);
  }, [file]);
  return address;
}

/** Runs after the form was closed: on a slow line, a photo takes minutes. */
export async function uploadPhoto(teacherId: string, photo: File, t: VerticalT, onStored: () => void) {
  const progress = toast.loading(t('teachers.toast.image_uploading'));
  try {
    await uploadTeacherAvatarFile(teacherId, photo);
    onStored();
  } catch (error) {
    toast.error(t('teachers.toast.image_failed', { message: errToMessage(error, t) }), { duration: 10_000 });
  } finally {
    toast.dismiss(progress);
  }
}
