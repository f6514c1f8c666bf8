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
import { isWriting } from '../writing.ts';
import { ignoreEarlyPresses } from './just-opened.ts';
import { useNextField } from './next-field.ts';

/** Called when a dialog opens. The function that it returns asks before input is lost: false keeps the dialog open. */
export const DialogGuard = createContext(() => async () => true);

/** True while the dialog waits for a save before it closes. */
const ClosingContext = createContext(false);

/** Calls `onOpenChange(false)` when the user closes the dialog, and has agreed to lose unsaved input. */
export function Dialog({ onOpenChange, ...rest }: ComponentProps<typeof Radix.Root>) {
  const [mayClose] = useState(useContext(DialogGuard));
  /** Set to close in an effect, which doesn't run if the form has closed this dialog and the next one is open. */
  const [leaving, setLeaving] = useState<object>();
  const [isClosing, setClosing] = useState(false);
  const close = useEffectEvent(() => onOpenChange?.(false));
  useEffect(() => {
    if (leaving) close();
  }, [leaving]);
  async function leave() {
    if (isClosing) return; // Escape can be pressed again before the question is shown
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

/** For a button that asks before unsaved input is lost, as the close mark does. "Cancel" doesn't ask. */
export const DialogClose = (props: ComponentProps<typeof Radix.Close>) => <Radix.Close {...props} asChild />;

interface DialogContentProps extends Omit<ComponentProps<typeof Radix.Content>, 'onSubmit'> {
  /** Makes the dialog a form, sent by its `type="submit"` button or by Enter. */
  onSubmit?: () => void;
  allowOutsideClose?: boolean;
  allowEscapeClose?: boolean;
  hideClose?: boolean;
  /** Gets the focus after closing, instead of the button that opened the dialog. */
  leadsTo?: () => HTMLElement | null;
}

export function DialogContent(props: DialogContentProps) {
  const { onMouseDown, clickAgain } = useNextField();
  return (
    <Radix.Portal>
      <Radix.Overlay
        className="scrim"
        onMouseDown={event => {
          keepFocus(event);
          onMouseDown(event);
        }}
      >
        <Panel {...props} onClosed={clickAgain} />
      </Radix.Overlay>
    </Radix.Portal>
  );
}

/** A click outside the dialog would take the focus from its field. */
function keepFocus(event: MouseEvent) {
  if (event.target === event.currentTarget) event.preventDefault();
}

/** By default, Escape and clicks outside don't close it, so that no input is lost by accident. */
function Panel({
  allowOutsideClose = false,
  allowEscapeClose = false,
  hideClose = false,
  leadsTo,
  onSubmit,
  onInteractOutside,
  onPointerDownOutside,
  onEscapeKeyDown,
  onClosed,
  className,
  children,
  ...rest
}: DialogContentProps & { onClosed: () => void }) {
  const { t, dir } = useLanguage();
  const isClosing = useContext(ClosingContext);
  const [opener] = useState(findOpener);
  /** A click on a toast doesn't close the dialog. */
  const isBeside = ({ target }: Event) =>
    allowOutsideClose && !(target as Element).closest('[data-sonner-toaster]');
  return (
    <Radix.Content
      onOpenAutoFocus={focusFirstField}
      {...rest}
      ref={ignoreEarlyPresses}
      dir={dir}
      className={cx('dialog', className)}
      onInteractOutside={closesOnlyIf(isBeside, onInteractOutside)}
      onPointerDownOutside={closesOnlyIf(isBeside, onPointerDownOutside)}
      onEscapeKeyDown={closesOnlyIf(() => allowEscapeClose, onEscapeKeyDown)}
      onCloseAutoFocus={event => {
        event.preventDefault();
        const place = leadsTo?.();
        onClosed();
        if (isWriting()) return; // the user has gone on in another field
        if (place) place.focus();
        else opener?.focus({ preventScroll: true }); // its row may have moved out of view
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

/** If a menu has opened the dialog, it still has the focus when React handles `autoFocus`, which then has no effect. */
function focusFirstField(event: Event) {
  const field = (event.target as Element).querySelector<HTMLInputElement>('input[data-autofocus]:enabled');
  if (!field) return;
  event.preventDefault();
  field.focus();
  field.select();
}

/** The button that opened the dialog, or the button of the menu that did. */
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
  /** Locks the fields while the form is saved: what is typed then would be lost. */
  busy?: boolean;
}

/** The part that scrolls if the window is too low for the dialog. */
export const DialogBody = ({ busy, className, ...rest }: DialogBodyProps) => (
  <div
    {...rest}
    className={cx('dialog-body form', className)}
    data-locked={busy || undefined}
    onKeyDownCapture={busy ? dropKey : undefined}
  />
);

/** The fields aren't disabled, since they would lose the focus, which the user needs there if the save fails. */
function dropKey(event: KeyboardEvent) {
  if (event.key === 'Tab') return;
  event.preventDefault();
  event.stopPropagation();
}

export const DialogFooter = ({ className, ...rest }: ComponentProps<'footer'>) => (
  <footer {...rest} className={cx('dialog-foot', className)} />
);
