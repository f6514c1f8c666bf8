import { Upload } from 'lucide-react';
import { type DragEvent, type ReactNode, useRef, useState } from 'react';
import { Button, type ButtonProps } from '../button.tsx';
import { useUnreadable } from './controls.ts';
import { useField } from './field.tsx';

interface FileButtonProps extends Omit<ButtonProps, 'onClick'> {
  /** Only a filter: users can choose other files, so `onPick` must check the type. */
  accept: string;
  onPick: (file: File) => void;
}

export function FileButton({ ref, accept, onPick, icon = Upload, ...rest }: FileButtonProps) {
  const link = useField();
  const button = useUnreadable(ref, rest.busy ? 'busy' : ''); // the form can't be saved until the file is uploaded
  const picker = useRef<HTMLInputElement>(null);
  return (
    <>
      <Button {...rest} ref={button} icon={icon} onClick={() => picker.current?.click()} />
      <input
        id={link.id}
        ref={picker}
        type="file"
        hidden
        accept={accept}
        disabled={rest.disabled || rest.busy}
        onClick={event => event.stopPropagation()}
        onChange={({ target }) => {
          const file = target.files?.[0];
          target.value = ''; // or the same file couldn't be chosen again
          if (file) onPick(file);
        }}
      />
    </>
  );
}

interface DropZoneProps
  extends Pick<FileButtonProps, 'ref' | 'accept' | 'onPick' | 'icon' | 'busy' | 'disabled'> {
  label: ReactNode;
  hint?: ReactNode;
  /** Only one line high, for a zone inside a card. */
  compact?: boolean;
}

/** Takes the first file that is dropped on it, of any type. A click anywhere on it opens the picker. */
export function DropZone({ label, hint, compact, ...button }: DropZoneProps) {
  const [over, setOver] = useState(false);
  const ready = !button.busy && !button.disabled;

  function hover(event: DragEvent) {
    if (!event.dataTransfer.types.includes('Files')) return;
    event.preventDefault();
    setOver(ready);
  }

  function drop(event: DragEvent) {
    const file = event.dataTransfer.files[0];
    setOver(false);
    if (!file) return;
    event.preventDefault();
    if (ready) button.onPick(file);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button inside does the same for the keyboard
    <div
      className={compact ? 'drop-zone compact' : 'drop-zone'}
      data-over={over || undefined}
      onDragOver={hover}
      onDragLeave={() => setOver(false)}
      onDrop={drop}
    >
      <FileButton {...button} size={compact ? 'sm' : undefined}>
        {label}
      </FileButton>
      {hint && <p className="hint">{hint}</p>}
    </div>
  );
}
