import { LoaderCircle, Search } from 'lucide-react';
import { type KeyboardEvent, type Ref, useEffect, useEffectEvent, useId, useState } from 'react';
import { useNavigate } from 'react-router-dom';
import { useLanguage } from '../contexts/language.tsx';
import { cx, useMeantMoves } from '../kit/index.ts';
import { type SearchResult, useSearchResults } from './search-results.ts';

interface GlobalSearchProps {
  field?: Ref<HTMLInputElement>;
  onChosen?: () => void;
}

/** Finds pages by their names, and the centre's people, subjects and groups. */
export function GlobalSearch({ field, onChosen }: GlobalSearchProps) {
  const { t, dir } = useLanguage();
  const navigate = useNavigate();
  const listId = useId();
  const optionId = (index: number) => `${listId}-${index}`;

  const [text, setText] = useState('');
  const [open, setOpen] = useState(false);
  /** The index at which Enter was pressed before the results were loaded. */
  const [wanted, setWanted] = useState<number>();
  const { groups, known, searching, error, reload } = useSearchResults(text, wanted !== undefined);
  const results = groups.flatMap(group => group.results);
  const [highlighted, setHighlighted] = useState(0);
  const isMeant = useMeantMoves(text);
  // biome-ignore lint/correctness/useExhaustiveDependencies: for new results, the first one is highlighted
  useEffect(() => setHighlighted(0), [groups.length, results.length]);

  const choose = (result?: SearchResult) => {
    if (!result) return;
    setOpen(false);
    setText('');
    onChosen?.();
    navigate(result.to, { state: { sought: result.sought } });
  };

  const enter = () => {
    if (highlighted < known) return choose(results[highlighted]);
    setWanted(highlighted);
    if (!searching) reload(); // the last try failed
  };
  const onAnswer = useEffectEvent(() => {
    if (wanted !== undefined && !error) choose(results[wanted]);
    setWanted(undefined);
  });
  useEffect(() => {
    if (!searching) onAnswer();
  }, [searching]);

  const moveTo = (index: number) => {
    if (!results[index]) return;
    setHighlighted(index);
    document.getElementById(optionId(index))?.scrollIntoView({ block: 'nearest' });
  };

  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key === 'ArrowDown') moveTo(highlighted + 1);
    else if (event.key === 'ArrowUp') moveTo(highlighted - 1);
    else if (event.key === 'Enter') enter();
    else if (event.key === 'Escape') event.currentTarget.blur();
    else return;
    event.preventDefault();
  };

  // "No results" only after the search has ended.
  const shown = open && text.trim() !== '' && (results.length > 0 || !searching);
  return (
    <div className="global-search">
      <div className="input search">
        {wanted === undefined ? <Search /> : <LoaderCircle className="spin" />}
        <input
          ref={field}
          role="combobox"
          aria-expanded={shown}
          aria-controls={listId}
          aria-activedescendant={shown && results.length > 0 ? optionId(highlighted) : undefined}
          aria-label={t('common.search')}
          placeholder={t('common.search')}
          value={text}
          onChange={event => {
            setText(event.target.value);
            setHighlighted(0);
            setWanted(undefined);
            setOpen(true);
          }}
          onFocus={() => setOpen(true)}
          onBlur={() => {
            setWanted(undefined);
            setOpen(false);
          }}
          onKeyDown={onKeyDown}
        />
        <kbd className="kbd">⌘K</kbd>
      </div>
      {shown && (
        // The field keeps the focus when the mouse is pressed, or the list would close before the click.
        <div
          className="menu floating"
          id={listId}
          role="listbox"
          dir={dir}
          onMouseDown={e => e.preventDefault()}
        >
          {(error || results.length === 0) && (
            <div
              className={cx('menu-label', error && 'text-danger-ink')}
              role="option"
              aria-disabled
              aria-selected={false}
              tabIndex={-1}
            >
              {error ?? t('search.no_results')}
            </div>
          )}
          {groups.map(group => (
            // biome-ignore lint/a11y/useSemanticElements: a group of options, not of fields
            <div key={group.title} role="group" aria-label={t(group.title)}>
              <p className="menu-label" aria-hidden>
                {t(group.title)}
              </p>
              {group.results.map(result => {
                const index = results.indexOf(result);
                return (
                  <button
                    key={result.id}
                    type="button"
                    tabIndex={-1}
                    id={optionId(index)}
                    role="option"
                    className="menu-item"
                    aria-selected={index === highlighted}
                    data-highlighted={index === highlighted || undefined}
                    onMouseMove={event => isMeant(event) && setHighlighted(index)}
                    onClick={() => choose(result)}
                  >
                    <result.icon />
                    <span className="result-text">
                      <span className="lines" dir="auto">
                        {result.label}
                      </span>
                      {result.detail && (
                        <small className="lines" dir="auto">
                          {result.detail}
                        </small>
                      )}
                    </span>
                  </button>
                );
              })}
            </div>
          ))}
        </div>
      )}
    </div>
  );
}
