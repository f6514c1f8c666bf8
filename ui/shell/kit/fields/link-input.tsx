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

  /**
   * An address takes the place of the old one, and so does the link of an invitation. By itself the field would glue
   * them together. Over a selected part a part may be pasted, such as another host.
   */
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
