import { ChevronDown, LoaderCircle, type LucideIcon } from 'lucide-react';
import { Popover as Radix } from 'radix-ui';
import { type KeyboardEvent, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useLanguage } from '../../contexts/language.tsx';
import { tellApart } from '../../display/tell-apart.ts';
import { cx } from '../cx.ts';
import { useFocusBack } from '../layers/focus-back.ts';
import { isPaste, useUnreadable } from './controls.ts';
import { useField } from './field.tsx';
import { clearlyMeant, findOptions } from './find-options.ts';
import { OptionList, type SearchOption } from './option-list.tsx';
import type { SelectProps } from './select.tsx';

interface SearchSelectProps extends Omit<SelectProps, 'options'> {
  options: readonly SearchOption[];
  /** Shown while the options are loading. The user can already type. */
  pending?: string | false;
  icon?: LucideIcon;
}

/** A `Select` for records, of which a centre can have thousands: students, groups, teachers, products. */
export function SearchSelect({
  ref,
  value,
  onChange,
  options: given,
  placeholder,
  pending,
  icon: Icon,
  className,
  ...rest
}: SearchSelectProps) {
  const { dir, t } = useLanguage();
  const link = useField();
  /** Null while the list is closed. */
  const [search, setSearch] = useState<string | null>(null);
  /** A search that was confirmed while the options were loading. Its option is chosen when they are loaded. */
  const [early, setEarly] = useState('');
  const searchField = useRef<HTMLInputElement>(null);
  const trigger = useUnreadable(ref, early);
  const focusBack = useFocusBack(trigger, search !== null);
  const isRead = search !== null || value !== '' || early !== '';
  const options = useMemo(() => (isRead ? tellApart(given, t) : given), [isRead, given, t]);
  const chosen = options.find(option => option.value === value);

  const chooseEarly = useEffectEvent(() => {
    const meant = early && clearlyMeant(findOptions(options, early, t), early);
    if (meant) choose(meant);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: tried again with new options
  useLayoutEffect(() => chooseEarly(), [early, options]);

  function choose(option: SearchOption) {
    setSearch(null);
    setEarly('');
    if (option.value !== value) onChange(option.value);
  }

  /** What is typed or pasted on the closed select becomes the search. */
  function openByKey(event: KeyboardEvent) {
    if (isPaste(event)) return open('');
    const isPlain = !event.ctrlKey && !event.metaKey && !event.altKey;
    // On Windows, the key لا makes two letters and has no name.
    if (isPlain && event.key === 'Unidentified' && event.code.startsWith('Key')) return open('');
    const isLetter = isPlain && /^\S$/.test(event.key);
    if (!isLetter && event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
    event.preventDefault();
    open(isLetter ? event.key : early);
  }

  /** Synchronously, since the next key may be a space or Enter, which would close the list. */
  function open(begun: string) {
    flushSync(() => begin(begun));
    searchField.current?.focus();
  }

  function begin(search: string) {
    setSearch(search);
    setEarly('');
  }

  function leave() {
    if (pending) setEarly(search?.trim() ?? '');
    setSearch(null);
  }

  return (
    // Modal, since the mouse wheel wouldn't scroll the list inside a dialog otherwise.
    <Radix.Root modal open={search !== null} onOpenChange={open => (open ? begin(early) : setSearch(null))}>
      <Radix.Trigger
        {...link}
        {...rest}
        ref={trigger}
        role="combobox"
        className={cx('input select', className)}
        {...(early && !pending && { 'aria-invalid': true })}
        data-placeholder={chosen && !early ? undefined : ''}
        onKeyDown={openByKey}
      >
        {Icon && <Icon />}
        {chosen?.color && <i className="dot" style={{ background: chosen.color }} />}
        <span dir="auto">{early || (chosen?.label ?? (pending || placeholder))}</span>
        {early && pending ? <LoaderCircle className="spin ms-auto" /> : <ChevronDown className="ms-auto" />}
      </Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          {...focusBack}
          dir={dir}
          className="menu floating option-list"
          aria-label={rest['aria-label'] ?? placeholder}
          align="start"
          sideOffset={4}
          collisionPadding={8}
          onClick={event => event.stopPropagation()}
          // Radix would select the first letter, and the second would replace it.
          onOpenAutoFocus={event => {
            event.preventDefault();
            searchField.current?.focus();
          }}
        >
          <OptionList
            options={options}
            value={value}
            search={search ?? ''}
            pending={pending}
            searchField={searchField}
            onSearch={setSearch}
            onClose={leave}
            onChoose={choose}
          />
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}
