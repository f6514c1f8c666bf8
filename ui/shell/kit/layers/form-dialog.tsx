import type { ReactNode } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { Button } from '../button.tsx';
import { Banner } from '../content/states.tsx';
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from './dialog.tsx';

interface FormDialogProps {
  /** The result of `useForm`. */
  form: { submit: () => void; close?: () => void; busy: boolean; error?: string };
  title: ReactNode;
  description?: ReactNode;
  size?: keyof typeof WIDTHS;
  /** By default "Save", "Saving..." and "Cancel". */
  submitLabel?: string;
  busyLabel?: string;
  cancelLabel?: string;
  submitDisabled?: boolean;
  /** Saving destroys something or can't be undone. */
  dangerous?: boolean;
  /** More buttons, between "Cancel" and "Save". */
  actions?: ReactNode;
  /** Beside the buttons. */
  note?: ReactNode;
  /** What the buyer pays. It stands beside the buttons, since a low window hides most of the fields. */
  total?: { label: string; amount: ReactNode };
  submitOnEnter?: boolean;
  allowEscapeClose?: boolean;
  /** Gets the focus after closing, instead of the button that opened the dialog. */
  leadsTo?: () => HTMLElement | null;
  children: ReactNode;
}

const WIDTHS = { sm: '26rem', md: '32rem', lg: '42rem', xl: '56rem' };

/** Render it only while it is open. During a save, only the close mark closes it. */
export function FormDialog({
  form,
  title,
  description,
  size = 'md',
  submitLabel,
  busyLabel,
  cancelLabel,
  submitDisabled,
  dangerous,
  actions,
  note,
  total,
  submitOnEnter = true,
  allowEscapeClose,
  leadsTo,
  children,
}: FormDialogProps) {
  const { t } = useLanguage();
  const label = form.busy ? (busyLabel ?? t('common.saving')) : (submitLabel ?? t('common.save'));
  return (
    <Dialog open onOpenChange={() => form.close?.()}>
      <DialogContent
        style={{ maxWidth: WIDTHS[size] }}
        allowEscapeClose={allowEscapeClose}
        leadsTo={leadsTo}
        // Always set: if it changed, React would replace the fields, and they would lose the focus.
        onSubmit={() => submitOnEnter && form.submit()}
      >
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          {description && <DialogDescription>{description}</DialogDescription>}
        </DialogHeader>
        <DialogBody busy={form.busy}>{children}</DialogBody>
        {form.error && (
          // Outside the part that scrolls, since a long form would hide it.
          <div className="dialog-error">
            <Banner tone="danger">{form.error}</Banner>
          </div>
        )}
        <DialogFooter>
          {note}
          {total && (
            <dl className="me-auto flex items-baseline self-center gap-3 text-lg font-semibold">
              <dt>{total.label}</dt>
              <dd className="num">{total.amount}</dd>
            </dl>
          )}
          <Button disabled={form.busy} onClick={() => form.close?.()}>
            {cancelLabel ?? t('common.cancel')}
          </Button>
          {actions}
          <Button
            type={submitOnEnter ? 'submit' : 'button'}
            variant={dangerous ? 'danger' : 'primary'}
            busy={form.busy}
            disabled={submitDisabled}
            onClick={submitOnEnter ? undefined : () => form.submit()}
          >
            {label}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
