import { useEffect } from 'react';
import { withoutUnseen } from '../../../common/input.ts';
import { isWriting } from './writing.ts';

/**
 * A phone that is copied out of an Arabic sentence loses the marks that keep it in order there: with them, other programs
 * don't find it. Mounted once.
 */
export function useCopiedTexts() {
  useEffect(() => {
    document.addEventListener('copy', leaveOutMarks);
    return () => document.removeEventListener('copy', leaveOutMarks);
  }, []);
}

function leaveOutMarks(event: ClipboardEvent) {
  const text = String(getSelection());
  const plain = text.replace(/[^\u200E]+/g, withoutUnseen); // that one keeps formulas in order
  if (plain === text || isWriting()) return; // what was typed stays as it is
  if (text.includes('\t')) return; // a table would be pasted without its cells
  event.clipboardData?.setData('text/plain', plain);
  event.preventDefault();
}
