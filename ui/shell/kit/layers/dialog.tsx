import { X } from 'lucide-react';
import { Dialog as Radix } from 'radix-ui';
import {
  type ComponentProps,
  createContext,
  type KeyboardEvent,
  type MouseEvent,
  useContext,
  useEffect,
  useEffectEvent,
  useState,
} from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { IconButton } from '../button.tsx';
import { cx } from '../cx.ts';
import { Form } from '../fields/form.tsx';
import { takesNoPressYet } from './just-opened.ts';

/** Told of every dialog that opens, it answers how to find out whether that may close, half-filled or not. */
export const DialogGuard = createContext(() => async () => true);

/** It has been asked to close, and waits for what it has sent. */
const ClosingContext = createContext(false);

/**
 * The modal root: `open` shows the content, `onOpenChange(false)` is the person's wish to close it, once he agrees to
 * lose what he has typed.
 */
export function Dialog({ onOpenChange, ...rest }: ComponentProps<typeof Radix.Root>) {
  const [mayClose] = useState(useContext(DialogGuard));
  /** A form that was waited for may have closed the dialog itself, and the next one stand there: that one stays. */
  const [leaving, setLeaving] = useState<object>();
  const [isClosing, setClosing] = useState(false);
  const close = useEffectEvent(() => onOpenChange?.(false));
  useEffect(() => {
    if (leaving) close();
  }, [leaving]);
  async function leave() {
    if (isClosing) return; // on a slow computer Escape can be pressed again before the question has come
    setClosing(true);
    if (await mayClose()) setLeaving({});
    setClosing(false);
  }
  return (
    <ClosingContext value={isClosing}>
      <Radix.Root {...rest} onOpenChange={open => (open ? onOpenChange?.(true) : leave())} />
    </ClosingContext>
  );
}

/** Around a button that closes the dialog as its mark does. "Cancel" just leaves. */
export const DialogClose = (props: ComponentProps<typeof Radix.Close>) => <Radix.Close {...props} asChild />;

interface DialogContentProps extends Omit<ComponentProps<typeof Radix.Content>, 'onSubmit'> {
  /** Makes the dialog a form, sent by its `type="submit"` button or by Enter. */
  onSubmit?: () => void;
  allowOutsideClose?: boolean;
  allowEscapeClose?: boolean;
  hideClose?: boolean;
  /** Where the focus goes afterwards, if not back to what opened the dialog. */
  leadsTo?: () => HTMLElement | null;
}

export const DialogContent = (props: DialogContentProps) => (
  <Radix.Portal>
    <Radix.Overlay className="scrim" onMouseDown={keepFocus}>
      <Panel {...props} />
    </Radix.Overlay>
  </Radix.Portal>
);

/** A press beside the dialog would take it from the field that is being typed in. */
function keepFocus(event: MouseEvent) {
  if (event.target === event.currentTarget) event.preventDefault();
}

/** Stays open on a stray click or Escape, which would lose what was typed, unless it is told otherwise. */
function Panel({
  allowOutsideClose = false,
  allowEscapeClose = false,
  hideClose = false,
  leadsTo,
  onSubmit,
  onInteractOutside,
  onPointerDownOutside,
  onEscapeKeyDown,
  className,
  children,
  ...rest
}: DialogContentProps) {
  const { t, dir } = useLanguage();
  const isClosing = useContext(ClosingContext);
  const [opener] = useState(findOpener);
  /** Whoever closes a toast above the dialog doesn't mean the dialog. */
  const isBeside = ({ target }: Event) =>
    allowOutsideClose && !(target as Element).closest('[data-sonner-toaster]');
  return (
    <Radix.Content
      onOpenAutoFocus={focusFirstField}
      {...rest}
      ref={takesNoPressYet}
      dir={dir}
      className={cx('dialog', className)}
      onInteractOutside={closesOnlyIf(isBeside, onInteractOutside)}
      onPointerDownOutside={closesOnlyIf(isBeside, onPointerDownOutside)}
      onEscapeKeyDown={closesOnlyIf(() => allowEscapeClose, onEscapeKeyDown)}
      onCloseAutoFocus={event => {
        event.preventDefault();
        const place = leadsTo?.();
        if (place) place.focus();
        else opener?.focus({ preventScroll: true }); // its row may have moved on, and the hand rests elsewhere
      }}
    >
      {onSubmit ? (
        <Form className="contents" onSubmit={onSubmit}>
          {children}
        </Form>
      ) : (
        children
      )}
      {!hideClose && (
        <Radix.Close asChild>
          <IconButton
            icon={X}
            label="Close"
            title={t('common.close')}
            size="sm"
            className="dialog-close"
            busy={isClosing}
          />
        </Radix.Close>
      )}
    </Radix.Content>
  );
}

/** The menu that opens a dialog still holds the focus when the field with `autoFocus` asks for it. */
function focusFirstField(event: Event) {
  const field = (event.target as Element).querySelector<HTMLInputElement>('input[data-autofocus]:enabled');
  if (!field) return;
  event.preventDefault();
  field.focus();
  field.select();
}

/** What the focus goes back to: the button that opened the dialog, or whose menu did. */
function findOpener() {
  const focused = document.activeElement as HTMLElement | null;
  const menu = focused?.closest('[role=menu]');
  return menu ? document.getElementById(menu.getAttribute('aria-labelledby') ?? '') : focused;
}

const closesOnlyIf =
  <E extends Event>(isMeant: (event: E) => boolean, then?: (event: E) => void) =>
  (event: E) => {
    if (!isMeant(event)) event.preventDefault();
    then?.(event);
  };

export const DialogHeader = ({ className, ...rest }: ComponentProps<'header'>) => (
  <header {...rest} className={cx('dialog-head', className)} />
);

export const DialogTitle = Radix.Title;

export const DialogDescription = Radix.Description;

interface DialogBodyProps extends ComponentProps<'div'> {
  /** Its form is being saved, and its fields are locked: what is typed now would be lost as the dialog closes. */
  busy?: boolean;
}

/** What scrolls when the window is too low for the whole dialog. */
export const DialogBody = ({ busy, className, ...rest }: DialogBodyProps) => (
  <div
    {...rest}
    className={cx('dialog-body form', className)}
    data-locked={busy || undefined}
    onKeyDownCapture={busy ? dropKey : undefined}
  />
);

/** Disabled fields would lose the focus, and whoever has to mend one after a failed save would have to go back there. */
function dropKey(event: KeyboardEvent) {
  if (event.key === 'Tab') return;
  event.preventDefault();
  event.stopPropagation();
}

export const DialogFooter = ({ className, ...rest }: ComponentProps<'footer'>) => (
  <footer {...rest} className={cx('dialog-foot', className)} />
);
