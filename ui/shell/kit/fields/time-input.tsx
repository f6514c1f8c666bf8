import { Clock } from 'lucide-react';
import { type KeyboardEvent, type Ref, useState } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { Button, once } from '../button.tsx';
import { DateInput } from './date-input.tsx';
import { Input, type InputProps } from './input.tsx';
import { endAlong, isAtNight, otherHalf, readTime, stepTime, timesIn } from './typed.ts';
import { useTypedText } from './typed-text.tsx';

interface TimeInputProps
  extends Pick<
    InputProps,
    'ref' | 'value' | 'onChange' | 'id' | 'disabled' | 'size' | 'className' | 'aria-label'
  > {
  /** If this is the end of something: the time at which it begins. */
  start?: string;
  /** If this is the end of something that is extended. */
  isExtended?: boolean;
  /** A time that the form suggests. Unlike one that somebody chose, it doesn't say which half of the day is meant. */
  suggested?: string;
  /** Called instead of `onChange` when the user switches between morning and evening, since the end changes too. */
  onOtherHalf?: (value: string) => void;
}

/** A time as HH:mm, or the empty text. The browser's own field shows AM and PM on some computers. */
export function TimeInput({
  ref,
  value,
  onChange,
  start,
  isExtended,
  suggested,
  onOtherHalf = onChange,
  ...rest
}: TimeInputProps) {
  const { t } = useLanguage();
  const typed = useTypedText({
    ref,
    value,
    onChange,
    show: time => time.slice(0, 5),
    read: (text, over) => readTime(text, { over: over === suggested ? '' : over, start, isExtended }),
  });
  /** The typed time can be in the morning or in the evening. */
  const [isAmbiguous, setAmbiguous] = useState(false);

  function press(event: KeyboardEvent) {
    typed.leaveOnEnter(event);
    const direction = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (!direction) return;
    event.preventDefault();
    typed.forget();
    onChange(value ? stepTime(value, direction) : '12:00');
  }

  const isDoubtful = !rest.disabled && value && (isAmbiguous || isAtNight(value));
  const other = isDoubtful && otherHalf(value);
  function chooseOther() {
    setAmbiguous(true); // offers the first one again
    typed.forget();
    onOtherHalf(other || value);
  }

  return (
    <>
      <Input
        {...rest}
        {...typed.input}
        dir="ltr"
        autoComplete="off"
        placeholder="--:--"
        affix={
          other ? (
            <Button
              variant="link"
              size="sm"
              className="-me-1 flex-none"
              tabIndex={-1} // the Tab key goes to the next field
              title={t('common.time_input.meant', { time: other })}
              onClick={once(chooseOther)} // a double click would change it back
            >
              {t('common.time_input.or', { time: other })}
            </Button>
          ) : (
            <Clock />
          )
        }
        onChange={text => {
          setAmbiguous(timesIn(text).length > 1);
          typed.type(text);
        }}
        onKeyDown={press}
        onBlur={typed.leave}
      />
      {typed.note}
    </>
  );
}

/** For the field of a start: the end goes along, and keeps the first length, unless somebody has typed another end. */
export function useEndAlong(start: string, end: string, change: (start: string, end: string) => void) {
  const [first] = useState({ start, end });
  const usualEnd = (from: string) => endAlong(first.start, first.end, from || first.start);
  return {
    onChange: (newStart: string) => change(newStart, end === usualEnd(start) ? usualEnd(newStart) : end),
    onOtherHalf: (newStart: string) => change(newStart, endAlong(start, end, newStart)),
  };
}

interface DateTimeInputProps extends Pick<TimeInputProps, 'suggested' | 'isExtended'> {
  ref?: Ref<HTMLInputElement>;
  /** In the application's time zone as YYYY-MM-DDTHH:mm, or the empty text. */
  value: string;
  onChange: (value: string) => void;
  /** The time of a new day, until one is typed. */
  defaultTime?: string;
  /** If this is the end of something: when it begins. */
  start?: string;
  disabled?: boolean;
  'aria-invalid'?: true;
}

export function DateTimeInput({
  ref,
  value,
  onChange,
  defaultTime = '00:00',
  start = '',
  isExtended,
  suggested,
  disabled,
  ...rest
}: DateTimeInputProps) {
  const { t } = useLanguage();
  // Keeps the time while the day is typed again: without a day, the value is empty.
  const [waitingTime, setWaitingTime] = useState('');
  const [day = '', time = waitingTime] = value.split('T');
  const [startDay, startTime] = start.split('T');

  function change(newDay: string, newTime: string) {
    setWaitingTime(newDay ? '' : newTime);
    onChange(newDay && `${newDay}T${newTime || defaultTime}`);
  }

  return (
    <div className="date-time">
      <DateInput
        {...rest}
        ref={ref}
        value={day}
        onChange={newDay => change(newDay, time)}
        disabled={disabled}
      />
      <TimeInput
        ref={ref}
        id={undefined} // the field's label belongs to the day
        aria-label={t('common.time')}
        value={time}
        start={day === startDay ? startTime : undefined}
        isExtended={isExtended}
        suggested={suggested}
        onChange={newTime => change(day, newTime)}
        disabled={disabled}
      />
    </div>
  );
}
