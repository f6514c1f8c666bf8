import { ImagePlus } from 'lucide-react';
import { useEffect, useState } from 'react';
import { toast } from 'sonner';
import { type TextKey, type Translate, useLanguage } from '../../shell/contexts/language.tsx';
import { errToMessage } from '../../shell/data/errors.ts';
import { IMAGE_ACCEPT, validateImageFile } from '../../shell/data/image-upload.ts';
import { resolveStorageUrl, uploadTeacherAvatarFile } from '../../shell/data/storage.client.ts';
import { FileButton } from '../../shell/kit/index.ts';

interface PhotoFieldProps {
  value: File | undefined;
  onChange: (file: File) => void;
  /** Of the photo that the teacher has now. */
  storedPath?: string | null;
  texts: Record<'caption' | 'subcaption' | 'button', TextKey>;
}

export function PhotoField({ value, onChange, storedPath, texts }: PhotoFieldProps) {
  const { t } = useLanguage();
  const address = useFileAddress(value) ?? resolveStorageUrl(storedPath);

  function pick(file: File) {
    const fault = validateImageFile(file, t);
    if (fault) toast.error(fault);
    else onChange(file);
  }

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
      <FileButton accept={IMAGE_ACCEPT} onPick={pick}>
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

/** A photo that fails never undoes the saved teacher. */
export async function uploadPhoto(teacherId: string, photo: File | undefined, t: Translate) {
  try {
    if (photo) await uploadTeacherAvatarFile(teacherId, photo);
  } catch (error) {
    // The successes that follow are stacked on top of this toast: it must outlast them to be read.
    toast.error(t('teachers.toast.image_failed', { message: errToMessage(error, t) }), { duration: 10_000 });
  }
}
