import { ChevronDown, LoaderCircle, type LucideIcon } from 'lucide-react';
import { Popover as Radix } from 'radix-ui';
import { type KeyboardEvent, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useLanguage } from '../../contexts/language.tsx';
import { tellApart } from '../../display/tell-apart.ts';
import { cx } from '../cx.ts';
import { useFocusBack } from '../layers/focus-back.ts';
import { isPaste, useUnread } from './controls.ts';
import { useField } from './field.tsx';
import { clearlyMeant, findOptions } from './find-options.ts';
import { OptionList, type SearchOption } from './option-list.tsx';
import type { SelectProps } from './select.tsx';

interface SearchSelectProps extends Omit<SelectProps, 'options'> {
  options: readonly SearchOption[];
  /** What it says while its options are on their way. It takes the focus and the first letters by then. */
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
  /** Confirmed before the options had come. The one that is meant is chosen as soon as it is there. */
  const [early, setEarly] = useState('');
  const searchField = useRef<HTMLInputElement>(null);
  const trigger = useUnread(ref, early);
  const focusBack = useFocusBack(trigger, search !== null);
  const isRead = search !== null || value !== '' || early !== '';
  const options = useMemo(() => (isRead ? tellApart(given, t) : given), [isRead, given, t]);
  const chosen = options.find(option => option.value === value);

  const chooseEarly = useEffectEvent(() => {
    const meant = early && clearlyMeant(findOptions(options, early, t), early);
    if (meant) choose(meant);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: tried whenever others have come
  useLayoutEffect(() => chooseEarly(), [early, options]);

  function choose(option: SearchOption) {
    setSearch(null);
    setEarly('');
    if (option.value !== value) onChange(option.value);
  }

  /** A letter typed on the closed select is the first of the search, and what is pasted there all of it. */
  function openByKey(event: KeyboardEvent) {
    if (isPaste(event)) return open('');
    const isLetter = /^\S$/.test(event.key) && !event.ctrlKey && !event.metaKey && !event.altKey;
    if (!isLetter && event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
    event.preventDefault();
    open(isLetter ? event.key : early);
  }

  /** At once, for the next key may be a space or Enter, and would close the list. */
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
    // Modal, or a dialog around it would keep the mouse wheel from the list.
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
          // Left to itself it would select the first letter, and the second would replace it.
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
