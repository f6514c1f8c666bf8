/*
 * Remembers whether a list is shown as cards or as rows, and draws the two buttons that switch it.
 * `useStoredView` returns just the props that `ViewSwitch` takes, so a choice goes through
 * `onChange` to storage and state, and comes back as `value`.
 */
import { LayoutGrid, List } from 'lucide-react';
import { useState } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { readStored, store } from '../../data/preferences.ts';

type View = 'grid' | 'list';

interface ViewChoice {
  value: View;
  onChange: (view: View) => void;
}

/** Cards unless the list was chosen on this device: `<ViewSwitch {...view} />`, `view.value === 'grid'`. */
export function useStoredView(storageKey: string): ViewChoice {
  // Storage is read once, on mount; a different `storageKey` later doesn't read it again. Whatever
  // isn't 'list', also when nothing was stored, gives the grid.
  const [value, setValue] = useState<View>(() => (readStored(storageKey) === 'list' ? 'list' : 'grid'));
  return {
    value,
    onChange(view) {
      store(storageKey, view);
      setValue(view);
    },
  };
}

/**
 * `as const` keeps the names as literals, so that they fit `View`.
 */
const VIEWS = [
  ['grid', LayoutGrid, 'groups.view.grid_aria'],
  ['list', List, 'groups.view.list_aria'],
] as const;

export function ViewSwitch({ value, onChange }: ViewChoice) {
  const { t } = useLanguage();
  return (
    <div className="pills">
      {VIEWS.map(([view, Icon, label]) => (
        <button
          key={view}
          type="button"
          className="pill only-icon"
          title={t(label)}
          aria-label={t(label)}
          aria-pressed={view === value}
          onClick={() => onChange(view)}
        >
          <Icon />
        </button>
      ))}
    </div>
  );
}
