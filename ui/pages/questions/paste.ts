import type { ClipboardEvent } from 'react';
import { withFormulasInOrder } from './formula-order.ts';
import { withMarks } from './marked-text.ts';

type Paste = ClipboardEvent<HTMLInputElement | HTMLTextAreaElement>;

/** For a sheet, whose formulas get their marks once it is read. */
export const pasteSheet = (event: Paste) => paste(event, text => text);

/** For the texts and options of a question. */
export const pasteText = (event: Paste) => {
  const { value, selectionStart } = event.currentTarget;
  paste(event, text => withFormulasInOrder(text, value.slice(0, selectionStart ?? 0)));
};

function paste(event: Paste, finish: (text: string) => string) {
  const plain = event.clipboardData.getData('text/plain').replaceAll('\r', '');
  const html = event.clipboardData.getData('text/html');
  const text = finish(html ? withMarks(plain, html) : plain);
  if (text === plain) return;
  event.preventDefault();
  // Nothing else can be undone with Ctrl+Z, except `insertText`, which takes seconds for a long sheet.
  document.execCommand('insertHTML', false, text.replaceAll('&', '&amp;').replaceAll('<', '&lt;'));
}
