import { X } from 'lucide-react';
import { Dialog as Radix } from 'radix-ui';
import type { ComponentProps } from 'react';
import { useLanguage } from '../language.tsx';
import { IconButton } from './button.tsx';
import { cx } from './cx.ts';
import { Form } from './form.tsx';

/** The modal root: `open` shows the content, `onOpenChange(false)` is the person's wish to close it. */
export const Dialog = Radix.Root;

interface DialogContentProps extends Omit<ComponentProps<typeof Radix.Content>, 'onSubmit'> {
  /** Makes the dialog a form, sent by its `type="submit"` button or by Enter. */
  onSubmit?: () => void;
  allowOutsideClose?: boolean;
  allowEscapeClose?: boolean;
  hideClose?: boolean;
}

/** Stays open on a stray click or Escape, which would lose what was typed, unless it is told otherwise. */
export function DialogContent({
  allowOutsideClose = false,
  allowEscapeClose = false,
  hideClose = false,
  onSubmit,
  onInteractOutside,
  onPointerDownOutside,
  onEscapeKeyDown,
  className,
  children,
  ...rest
}: DialogContentProps) {
  const { t, dir } = useLanguage();
  return (
    <Radix.Portal>
      <Radix.Overlay className="scrim">
        <Radix.Content
          {...rest}
          dir={dir}
          className={cx('dialog', className)}
          onInteractOutside={closesOnlyIf(allowOutsideClose, onInteractOutside)}
          onPointerDownOutside={closesOnlyIf(allowOutsideClose, onPointerDownOutside)}
          onEscapeKeyDown={closesOnlyIf(allowEscapeClose, onEscapeKeyDown)}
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
              />
            </Radix.Close>
          )}
        </Radix.Content>
      </Radix.Overlay>
    </Radix.Portal>
  );
}

const closesOnlyIf =
  <E extends Event>(allowed: boolean, then?: (event: E) => void) =>
  (event: E) => {
    if (!allowed) event.preventDefault();
    then?.(event);
  };

export const DialogHeader = ({ className, ...rest }: ComponentProps<'header'>) => (
  <header {...rest} className={cx('dialog-head', className)} />
);

export const DialogTitle = Radix.Title;

export const DialogDescription = Radix.Description;

/** What scrolls when the window is too low for the whole dialog. */
export const DialogBody = ({ className, ...rest }: ComponentProps<'div'>) => (
  <div {...rest} className={cx('dialog-body form', className)} />
);

export const DialogFooter = ({ className, ...rest }: ComponentProps<'footer'>) => (
  <footer {...rest} className={cx('dialog-foot', className)} />
);
