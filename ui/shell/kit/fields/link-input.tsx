import type { ClipboardEvent } from 'react';
import { findLink } from '../../../../common/link.ts';
import { Input, type InputProps } from './input.tsx';
import { readLink } from './typed.ts';
import { useTypedText } from './typed-text.tsx';

/** A web address, or the empty text. If a whole invitation is pasted, only its link is kept. */
export function LinkInput({
  ref,
  value,
  onChange,
  affix,
  ...rest
}: Omit<InputProps, 'type' | 'onPaste' | 'onBlur'>) {
  const typed = useTypedText({ ref, value, onChange, show: link => link, read: readLink });

  /** Replaces the whole old address. Only a part, such as another host, can be pasted over a selected part. */
  function paste(event: ClipboardEvent<HTMLInputElement>) {
    const { selectionStart, selectionEnd } = event.currentTarget;
    const text = event.clipboardData.getData('text').trim();
    const link = findLink(text);
    const isPart = selectionStart !== selectionEnd && !/\s|:\/\//.test(text);
    if (!link || isPart) return;
    event.preventDefault();
    typed.forget();
    onChange(link);
  }

  return (
    <>
      <Input
        {...rest}
        {...typed.input}
        type="url"
        onChange={typed.type}
        onKeyDown={typed.leaveOnEnter}
        onBlur={typed.leave}
        onPaste={paste}
        affix={typed.isRead && affix}
      />
      {typed.note}
    </>
  );
}
