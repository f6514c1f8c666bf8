import { X } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { createPortal } from 'react-dom';
import { useLanguage } from '../../contexts/language.tsx';
import { IconButton } from '../button.tsx';

/**
 * Which rows are ticked, across pages and searches.
 *
 *     <Checkbox {...selection.boxOf(list.paged.map(student => student.id))} />  // in the head
 *     <Checkbox {...selection.boxOf([student.id])} />                           // in a row
 */
export function useSelection() {
  const [ticked, setTicked] = useState<ReadonlySet<string>>(new Set());

  const set = (ids: readonly string[], on: boolean) =>
    setTicked(before => {
      const given = new Set(ids);
      return on ? new Set([...before, ...given]) : new Set([...before].filter(id => !given.has(id)));
    });

  function boxOf(ids: readonly string[]) {
    const count = ids.filter(id => ticked.has(id)).length;
    const checked: boolean | 'indeterminate' = count > 0 && (count === ids.length || 'indeterminate');
    return { checked, onChange: (on: boolean) => set(ids, on) };
  }

  return {
    ids: [...ticked],
    has: (id: string) => ticked.has(id),
    toggle: (id: string) => set([id], !ticked.has(id)),
    selectOnly: (ids: readonly string[]) => setTicked(new Set(ids)),
    clear: () => setTicked(new Set()),
    boxOf,
  };
}

interface SelectionBarProps {
  /** "3 selected", in the page's words. */
  label: string;
  hint?: string;
  onClear: () => void;
  /** For a cross that does more than clear the selection. */
  clearLabel?: string;
  /** The buttons that act on the selection. */
  children: ReactNode;
}

/** Floats at the bottom of the window. Render it only while something is selected. */
export function SelectionBar({ label, hint, onClear, clearLabel, children }: SelectionBarProps) {
  const { t, dir } = useLanguage();
  return createPortal(
    <section className="selection-bar" dir={dir} aria-label={label}>
      <p role="status" className="lines">
        <b className="font-semibold">{label}</b>
        {hint && <span className="muted"> · {hint}</span>}
      </p>
      <div className="actions">
        {children}
        <IconButton icon={X} label={clearLabel ?? t('common.clear_selection')} size="sm" onClick={onClear} />
      </div>
    </section>,
    document.body,
  );
}
