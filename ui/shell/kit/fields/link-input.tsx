import type { ClipboardEvent } from 'react';
import { findLink } from '../../../../common/link.ts';
import { Input, type InputProps } from './input.tsx';
import { readLink } from './typed.ts';
import { useTypedText } from './typed-text.tsx';

/** A web address, or the empty text. Of an invitation only its link stays. */
export function LinkInput({
  ref,
  value,
  onChange,
  affix,
  ...rest
}: Omit<InputProps, 'type' | 'onPaste' | 'onBlur'>) {
  const typed = useTypedText({ ref, value, onChange, show: link => link, read: readLink });

  /** By itself the field would join the lines of an invitation, and the link with the word that follows. */
  function paste(event: ClipboardEvent) {
    const text = event.clipboardData.getData('text').trim();
    const link = /\s/.test(text) && findLink(text);
    if (!link) return;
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
