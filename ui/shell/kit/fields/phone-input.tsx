import { Check, ChevronDown } from 'lucide-react';
import { Popover as Radix } from 'radix-ui';
import {
  type ClipboardEvent,
  type ComponentProps,
  type KeyboardEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import {
  DEFAULT_PHONE_COUNTRY,
  digitsOnly,
  findCountry,
  isNoEgyptianMobile,
  isValidPhone,
  nationalDisplay,
  type PhoneCountry,
  parseDialled,
  parsePhone,
  searchCountries,
} from '../../../../common/phone.ts';
import { useLanguage } from '../../contexts/language.tsx';
import { cx } from '../cx.ts';
import { useFocusBack } from '../layers/focus-back.ts';
import { Ltr } from '../lists/table.tsx';
import { isPaste } from './controls.ts';
import { useField } from './field.tsx';
import { Flag } from './flags.tsx';
import { Note, onceReleased } from './typed-text.tsx';

interface PhoneInputProps
  extends Pick<
    ComponentProps<'input'>,
    | 'ref'
    | 'id'
    | 'name'
    | 'className'
    | 'placeholder'
    | 'disabled'
    | 'autoFocus'
    | 'enterKeyHint'
    | 'aria-label'
    | 'aria-invalid'
  > {
  /** The dial code and the digits, as `onChange` gives them, or a stored number in any form. */
  value: string;
  onChange: (value: string) => void;
  defaultCountry?: PhoneCountry['code'];
  /** Never mark the field invalid: the caller does. */
  hideInlineError?: boolean;
}

export function PhoneInput({
  value,
  onChange,
  defaultCountry = DEFAULT_PHONE_COUNTRY,
  hideInlineError,
  placeholder = '100 000 0000',
  className,
  disabled,
  ...rest
}: PhoneInputProps) {
  const { t } = useLanguage();
  const link = useField();
  const [country, setCountry] = useCountry(value, defaultCountry);
  const [left, setLeft] = useState(false);
  /** A mobile can look like a landline while digits in its middle are corrected: the note would come and go. */
  const [isCorrected, setCorrected] = useState(false);
  const keepCaret = useCaretAmongDigits();

  const shown = nationalDisplay(value, country);
  const invalid = left && !hideInlineError && value.trim() !== '' && !isValidPhone(value, country.code);
  const emit = (chosen: PhoneCountry, text: string) => onChange(dialled(text, chosen));

  /** A complete number replaces the old one, wherever the caret is. */
  function paste(event: ClipboardEvent) {
    const pasted = dialled(event.clipboardData.getData('text'), country);
    if (!isValidPhone(pasted)) return;
    event.preventDefault();
    onChange(pasted);
  }

  return (
    <>
      <div className="phone">
        <CountryButton
          country={country}
          disabled={disabled}
          invalid={invalid}
          onChoose={chosen => {
            setCountry(chosen);
            emit(chosen, shown);
          }}
        />
        <div className="input" data-invalid={invalid || undefined}>
          <input
            {...link}
            {...rest}
            aria-invalid={rest['aria-invalid'] ?? link['aria-invalid'] ?? invalid}
            type="tel"
            dir="ltr"
            className={cx('code', className)}
            placeholder={placeholder}
            disabled={disabled}
            value={shown}
            onChange={event => {
              const [before, after] = splitAtCaret(event.target, shown, event.nativeEvent as InputEvent);
              keepCaret(event.target, digitsOnly(before).length);
              setCorrected(digitsOnly(after) !== '');
              emit(country, before + after);
            }}
            onPaste={paste}
            onBlur={() => {
              setLeft(true);
              onceReleased(() => setCorrected(false));
            }}
          />
        </div>
      </div>
      {country.code === 'EG' && !isCorrected && isNoEgyptianMobile(shown) && (
        <Note>{t('common.phone_input.no_mobile')}</Note>
      )}
    </>
  );
}

/** A name that was typed here stays, for the form to refuse it: dropped, it would be lost unnoticed. */
function dialled(text: string, { dialCode }: PhoneCountry) {
  const digits = digitsOnly(text);
  if (!digits) return /\p{L}/u.test(text) ? text : '';
  return parseDialled(text)?.number ?? dialCode + digits;
}

/** The country that the user chose, until the value has another country's dial code. */
function useCountry(value: string, defaultCountry: PhoneCountry['code']) {
  const named = parsePhone(value, defaultCountry)?.country;
  const [country, setCountry] = useState(findCountry(named ?? defaultCountry));
  const [lastValue, setLastValue] = useState(value);
  if (value !== lastValue) {
    setLastValue(value);
    if (named) setCountry(findCountry(named));
  }
  return [country, setCountry] as const;
}

/** If the user deletes a space between the digits, deletes the digit next to it: the space would only come back. */
function splitAtCaret(
  { value, selectionStart }: HTMLInputElement,
  shown: string,
  { inputType }: InputEvent,
): [string, string] {
  const caret = selectionStart ?? value.length;
  const [before, after] = [value.slice(0, caret), value.slice(caret)];
  if (!inputType?.startsWith('delete') || digitsOnly(value) !== digitsOnly(shown)) return [before, after];
  return inputType.endsWith('Forward')
    ? [before, after.replace(/\d/, '')]
    : [before.replace(/\d\D*$/, ''), after];
}

/** Keeps the caret after the same digit. It would jump to the end when the digits are grouped again. */
function useCaretAmongDigits() {
  const [typed, setTyped] = useState<{ input: HTMLInputElement; digits: number }>();
  useLayoutEffect(() => {
    if (!typed || !/\d/.test(typed.input.value)) return;
    const { input, digits } = typed;
    const caret = input.value.match(new RegExp(`^(?:\\D*\\d){${digits}}`))?.[0].length ?? input.value.length;
    input.setSelectionRange(caret, caret);
  }, [typed]);
  return (input: HTMLInputElement, digits: number) => setTyped({ input, digits });
}

interface CountryButtonProps {
  country: PhoneCountry;
  disabled?: boolean;
  invalid: boolean;
  onChoose: (country: PhoneCountry) => void;
}

function CountryButton({ country, disabled, invalid, onChoose }: CountryButtonProps) {
  const { t, dir, isRTL } = useLanguage();
  const [open, setOpen] = useState(false);
  const trigger = useRef<HTMLButtonElement>(null);
  const focusBack = useFocusBack(trigger, open);
  return (
    <Radix.Root open={open} onOpenChange={setOpen}>
      <Radix.Trigger
        ref={trigger}
        className="input select"
        disabled={disabled}
        data-invalid={invalid || undefined}
        aria-label={`${t('common.phone_input.country_code')} ${country.dialCode}`}
        aria-haspopup="listbox"
        onKeyDown={passNumber}
      >
        <Flag country={country} />
        <span>{country.dialCode}</span>
        <ChevronDown />
      </Radix.Trigger>
      <Radix.Portal>
        <Radix.Content
          {...focusBack}
          dir={dir}
          className="menu floating countries"
          aria-label={t('common.phone_input.country_code')}
          align={isRTL ? 'end' : 'start'} // under the button, which is on the left in both languages
          sideOffset={4}
        >
          <CountryList
            selected={country}
            onChoose={chosen => {
              setOpen(false);
              onChoose(chosen);
            }}
          />
        </Radix.Content>
      </Radix.Portal>
    </Radix.Root>
  );
}

/** The Tab key stops at the country first. A number that is typed or pasted there goes to the phone field. */
function passNumber(event: KeyboardEvent<HTMLElement>) {
  const isCommand = event.ctrlKey || event.altKey || event.metaKey;
  if (!isPaste(event) && (isCommand || !/^[+\p{Nd}]$/u.test(event.key))) return;
  const field = event.currentTarget.parentElement?.querySelector('input');
  field?.focus();
  field?.select();
}

interface CountryListProps {
  selected: PhoneCountry;
  onChoose: (country: PhoneCountry) => void;
}

function CountryList({ selected, onChoose }: CountryListProps) {
  const { t, language } = useLanguage();
  const [search, setSearch] = useState('');
  const found = searchCountries(search);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only moves the focus between the rows
    <div onKeyDown={moveFocus}>
      <div className="input input-sm quiet">
        <input
          value={search}
          onChange={event => setSearch(event.target.value)}
          onKeyDown={event => {
            const [only, ...others] = found;
            if (event.key !== 'Enter' || !only || others.length > 0) return;
            event.preventDefault();
            onChoose(only);
          }}
          placeholder={t('common.phone_input.search_country')}
          aria-label={t('common.phone_input.search_country')}
        />
      </div>
      <div role="listbox" aria-label={t('common.phone_input.country_code')}>
        {found.map(country => (
          <button
            key={country.code}
            type="button"
            role="option"
            aria-selected={country === selected}
            className="menu-item"
            onClick={() => onChoose(country)}
          >
            <Flag country={country} />
            {country[language]}
            <span className="end">
              <Ltr>{country.dialCode}</Ltr>
            </span>
            <Check className={country === selected ? 'selected' : 'invisible'} />
          </button>
        ))}
      </div>
      {found.length === 0 && <p className="menu-label">{t('common.phone_input.no_matches')}</p>}
    </div>
  );
}

function moveFocus(event: KeyboardEvent<HTMLElement>) {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('input, [role=option]')];
  const now = stops.indexOf(document.activeElement as HTMLElement);
  stops[now + step]?.focus();
}
