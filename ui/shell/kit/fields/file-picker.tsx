import { Upload } from 'lucide-react';
import { type DragEvent, type ReactNode, useRef, useState } from 'react';
import { Button, type ButtonProps } from '../button.tsx';
import { useUnread } from './controls.ts';
import { useField } from './field.tsx';

interface FileButtonProps extends Omit<ButtonProps, 'onClick'> {
  /** The picker's filter. People can get round it, so the caller still checks the file. */
  accept: string;
  onPick: (file: File) => void;
}

export function FileButton({ ref, accept, onPick, icon = Upload, ...rest }: FileButtonProps) {
  const link = useField();
  const button = useUnread(ref, rest.busy ? 'busy' : ''); // a picked file is not yet what the form holds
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
          target.value = ''; // or the same file could not be picked again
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
  /** One low line, for a zone inside a card. */
  compact?: boolean;
}

/** Takes the first file that is dropped on it, of whatever type; a click anywhere on it opens the picker. */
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
