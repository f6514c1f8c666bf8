import { type MouseEvent, useRef } from 'react';
import { fieldAround } from '../clicks-into-texts.ts';

/**
 * On a slow line, people click the next field while the dialog before it is still saving. Once it has closed, the click
 * is made again.
 */
export function useNextField() {
  const missed = useRef<[x: number, y: number]>(null);
  return {
    /** Of the `.scrim`. It hears the clicks in the dialog too: after a failed save, people go on there. */
    onMouseDown({ currentTarget: scrim, target, clientX, clientY }: MouseEvent) {
      const isSaving = scrim.querySelector('.dialog-foot [aria-busy=true]');
      missed.current = isSaving && target === scrim ? [clientX, clientY] : null;
    },
    /** If another dialog is still open, the click meets that one, and does nothing. */
    clickAgain() {
      const target = missed.current && document.elementFromPoint(...missed.current);
      const field = target && fieldAround(target);
      missed.current = null;
      field?.focus();
      field?.click();
    },
  };
}
