import { Check, Search } from 'lucide-react';
import {
  type KeyboardEvent,
  type Ref,
  type UIEvent,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { LookAgain } from '../../data/outdated.ts';
import type { Known } from '../../display/tell-apart.ts';
import { clearlyMeant, findOptions } from './find-options.ts';
import { useMeantMoves } from './meant-moves.ts';

export interface SearchOption {
  value: string;
  label: string;
  /** The colour of a dot before the label. */
  color?: string | null;
  /** The label without what `tellApart` has added. Only the name is searched. */
  name?: string;
  /** At the end of the row, and searched too: a phone, a teacher. */
  hint?: string;
  /** Shown instead of the hint, and not searched: a price, the free seats, a rank. */
  figures?: string;
  /** Searched, but only shown if `tellApart` needs it for options with the same label. */
  known?: Known;
  /** The heading above it. Headings are in the order of their first options. */
  group?: string;
  /** Found below the others that have the words in their names. */
  last?: boolean;
  disabled?: boolean;
}

/** A heading or an option. */
type Row = string | SearchOption;

/** Drawing thousands of rows would take a second. The next ones are drawn when the user scrolls near the last. */
const ROWS = 50;
const NEAR_PX = 1000;

interface OptionListProps {
  options: readonly SearchOption[];
  value: string;
  search: string;
  /** Shown while the options are loading. */
  pending?: string | false;
  searchField: Ref<HTMLInputElement>;
  onSearch: (text: string) => void;
  onChoose: (option: SearchOption) => void;
  onClose: () => void;
}

/** The open part of a `SearchSelect`. The focus always stays in the search field. */
export function OptionList({
  options,
  value,
  search,
  pending,
  searchField,
  onSearch,
  onChoose,
  onClose,
}: OptionListProps) {
  const { t } = useLanguage();
  const id = useId();
  const found = useMemo(() => findOptions(options, search, t), [options, search, t]);
  const rows = useMemo(() => underHeadings(found), [found]);
  const [most, setMost] = useState(ROWS);
  const drawn = rows.slice(0, most);
  const choosable = drawn.filter(isChoosable);
  const [activeValue, setActiveValue] = useState(search ? null : value);
  // None is highlighted if the best is full or sold out, or if the chosen one is further down: Enter would choose
  // another one than was meant.
  const best = found[0]?.disabled || (value && !search) ? undefined : found[0];
  const active = choosable.find(option => option.value === activeValue) ?? best;
  const activeIndex = active ? rows.indexOf(active) : -1;
  const isMeant = useMeantMoves(search);
  const list = useRef<HTMLDivElement>(null);
  function reveal(index: number, block: 'nearest' | 'center') {
    document.getElementById(`${id}-${index}`)?.scrollIntoView({ block });
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only to the option that is chosen when the list opens
  useLayoutEffect(() => reveal(activeIndex, 'center'), []);

  function drawMore({ currentTarget: { scrollTop, clientHeight, scrollHeight } }: UIEvent) {
    if (scrollTop + clientHeight > scrollHeight - NEAR_PX) setMost(most + ROWS);
  }

  function press(event: KeyboardEvent) {
    const step = { ArrowDown: 1, ArrowUp: -1, PageDown: 8, PageUp: -8 }[event.key];
    if (event.key === 'Tab') return leave(event);
    if (!step && event.key !== 'Enter') return;
    event.preventDefault();
    if (!step) return active ? onChoose(active) : (pending || !search) && onClose();
    const place = (active ? choosable.indexOf(active) : -1) + step;
    const next = choosable[Math.max(0, Math.min(choosable.length - 1, place))];
    if (!next) return;
    setActiveValue(next.value);
    reveal(rows.indexOf(next), 'nearest');
  }

  /** Tab goes to the next field, and chooses an option if only one can be meant. Shift+Tab goes back to the select. */
  function leave(event: KeyboardEvent) {
    if (event.shiftKey) event.preventDefault();
    event.stopPropagation(); // Radix would keep the focus in the list
    if (active && active === clearlyMeant(found, search)) onChoose(active);
    else onClose();
  }

  return (
    <>
      <div className="input input-sm quiet">
        <Search />
        <input
          ref={searchField}
          type="search"
          autoComplete="off"
          placeholder={t('common.search')}
          aria-label={t('common.search')}
          aria-controls={id}
          aria-activedescendant={active && `${id}-${activeIndex}`}
          value={search}
          onChange={event => {
            setActiveValue(null);
            setMost(ROWS);
            list.current?.scrollTo({ top: 0 });
            onSearch(event.target.value);
          }}
          onKeyDown={press}
        />
      </div>
      <div
        ref={list}
        id={id}
        role="listbox"
        tabIndex={-1}
        aria-label={t('common.results')}
        onMouseDown={event => event.preventDefault()}
        onScroll={drawMore}
      >
        {drawn.map((row, index) =>
          typeof row === 'string' ? (
            <div key={`heading ${row}`} className="menu-label truncate" dir="auto">
              {row}
            </div>
          ) : (
            <button
              key={`option ${row.value}`}
              id={`${id}-${index}`}
              type="button"
              role="option"
              tabIndex={-1}
              className="menu-item"
              disabled={row.disabled}
              aria-selected={row.value === value}
              data-highlighted={row === active ? '' : undefined}
              onPointerMove={event => isMeant(event) && setActiveValue(row.value)}
              onClick={() => onChoose(row)}
            >
              <OptionText option={row} />
              <Check className={row.value === value ? 'selected' : 'invisible'} />
            </button>
          ),
        )}
      </div>
      {rows.length === 0 && (
        <p className="menu-label" role="status">
          {pending || (
            <>
              <LookAgain />
              {t('common.no_results')}
            </>
          )}
        </p>
      )}
    </>
  );
}

const isChoosable = (row: Row): row is SearchOption => typeof row !== 'string' && !row.disabled;

const OptionText = ({ option }: { option: SearchOption }) => (
  <>
    {option.color && <i className="dot" style={{ background: option.color }} />}
    <span className="option-text">
      <span className="line-clamp-3" dir="auto">
        {option.label}
      </span>
      {hintOf(option) && <bdi className="end num">{hintOf(option)}</bdi>}
    </span>
  </>
);

/** Not shown if `tellApart` has already added it to the label. */
const hintOf = ({ label, hint = '', figures }: SearchOption) => figures ?? (label.includes(hint) ? '' : hint);

function underHeadings(options: readonly SearchOption[]) {
  return [...Map.groupBy(options, option => option.group)].flatMap(([heading, members]): Row[] =>
    heading ? [heading, ...members] : members,
  );
}
