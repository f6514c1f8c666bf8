import { Calendar, ChevronLeft, ChevronRight } from 'lucide-react';
import { Popover as Radix } from 'radix-ui';
import { type KeyboardEvent, type Ref, type RefObject, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { addDays, addMonths, today } from '../../../../common/day.ts';
import { useLanguage } from '../../contexts/language.tsx';
import { numberLocale } from '../../display/format.ts';
import { IconButton } from '../button.tsx';
import { ignoreEarlyPresses } from '../layers/just-opened.ts';
import { useField } from './field.tsx';
import { readDay } from './typed.ts';
import { useTypedText } from './typed-text.tsx';

interface DateInputProps {
  ref?: Ref<HTMLInputElement>;
  /** A day as YYYY-MM-DD, or the empty text. */
  value: string;
  onChange: (day: string) => void;
  /** If a day is typed without its year, the next such day is meant, not the nearest. */
  isToCome?: boolean;
  disabled?: boolean;
  'aria-label'?: string;
  'aria-invalid'?: true;
}

/** A day that is typed or chosen in a calendar, which the arrow down opens. */
export function DateInput({ ref, value, onChange, isToCome, disabled, ...rest }: DateInputProps) {
  const { t, dir } = useLanguage();
  const link = useField();
  const typed = useTypedText({
    ref,
    value,
    onChange,
    show: day => day,
    read: text => readDay(text, isToCome),
  });
  const [open, setOpen] = useState(false);
  const focusedButton = useRef<HTMLButtonElement>(null);
  const isLeft = useRef(false);

  function press(event: KeyboardEvent) {
    typed.leaveOnEnter(event);
    if (event.key !== 'ArrowDown') return;
    event.preventDefault();
    setOpen(true);
  }

  return (
    <Radix.Root open={open} onOpenChange={setOpen}>
      <Radix.Anchor className="input date">
        <input
          {...link}
          {...rest}
          {...typed.input}
          dir={typed.input.value ? 'ltr' : undefined}
          className="num"
          placeholder={t('common.date_input.placeholder')}
          disabled={disabled}
          onChange={event => typed.type(event.target.value)}
          onKeyDown={press}
          onBlur={typed.leave}
        />
        <Radix.Trigger tabIndex={-1} aria-label={t('common.date_input.choose')} disabled={disabled}>
          <Calendar />
        </Radix.Trigger>
      </Radix.Anchor>
      {typed.note}
      <Radix.Portal>
        <Radix.Content
          ref={ignoreEarlyPresses}
          dir={dir}
          className="menu floating"
          aria-label={t('common.date_input.choose')}
          align="end"
          sideOffset={4}
          collisionPadding={8}
          // Not earlier, since a dialog around the field would take the focus back.
          onOpenAutoFocus={event => {
            event.preventDefault();
            focusedButton.current?.focus();
            isLeft.current = false;
          }}
          onInteractOutside={() => {
            isLeft.current = true;
          }}
          // The focus returns to the text, not to the calendar's button.
          onCloseAutoFocus={event => {
            event.preventDefault();
            if (!isLeft.current) typed.input.ref.current?.select();
          }}
        >
          <MonthGrid
            value={value}
            focusedButton={focusedButton}
            onChoose={day => {
              setOpen(false);
              typed.forget();
              onChange(day);
            }}
          />
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}

const SATURDAY = '2000-01-01';
const WEEK = [0, 1, 2, 3, 4, 5, 6];

interface MonthGridProps {
  value: string;
  /** Gets the button of the focused day. */
  focusedButton: RefObject<HTMLButtonElement | null>;
  onChoose: (day: string) => void;
}

function MonthGrid({ value, focusedButton, onChoose }: MonthGridProps) {
  const { t, language, isRTL } = useLanguage();
  const [focused, setFocused] = useState(value || today());

  const format = (day: string, options: Intl.DateTimeFormatOptions) =>
    new Date(day).toLocaleDateString(numberLocale(language), { ...options, timeZone: 'UTC' });

  function move(event: KeyboardEvent) {
    const forward = isRTL ? -1 : 1;
    const target = {
      ArrowLeft: addDays(focused, -forward),
      ArrowRight: addDays(focused, forward),
      ArrowUp: addDays(focused, -7),
      ArrowDown: addDays(focused, 7),
      PageUp: addMonths(focused, -1),
      PageDown: addMonths(focused, 1),
    }[event.key];
    if (!target) return;
    event.preventDefault();
    flushSync(() => setFocused(target)); // in another month, its button must be rendered first
    focusedButton.current?.focus();
  }

  return (
    <div className="month">
      <header>
        <IconButton
          icon={ChevronLeft}
          label={t('common.previous')}
          size="sm"
          onClick={() => setFocused(addMonths(focused, -1))}
        />
        <b aria-live="polite">{format(focused, { month: 'long', year: 'numeric' })}</b>
        <IconButton
          icon={ChevronRight}
          label={t('common.next')}
          size="sm"
          onClick={() => setFocused(addMonths(focused, 1))}
        />
      </header>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only moves the focus between the days */}
      <div className="days" onKeyDown={move}>
        {WEEK.map(index => (
          <span key={index}>{format(addDays(SATURDAY, index), { weekday: 'narrow' })}</span>
        ))}
        {daysOfMonth(focused).map((day, index) => (
          <button
            key={day}
            ref={day === focused ? focusedButton : undefined}
            type="button"
            tabIndex={day === focused ? 0 : -1}
            aria-label={format(day, { dateStyle: 'full' })}
            aria-pressed={day === value}
            aria-current={day === today() ? 'date' : undefined}
            style={index === 0 ? { gridColumnStart: weekColumn(day) } : undefined}
            onClick={() => onChoose(day)}
          >
            {Number(day.slice(8))}
          </button>
        ))}
      </div>
    </div>
  );
}

function daysOfMonth(day: string) {
  const first = `${day.slice(0, 8)}01`;
  const count = Number(addDays(addMonths(first, 1), -1).slice(8));
  return Array.from({ length: count }, (_, index) => addDays(first, index));
}

/** The week begins on Saturday. */
const weekColumn = (day: string) => ((new Date(day).getUTCDay() + 1) % 7) + 1;
