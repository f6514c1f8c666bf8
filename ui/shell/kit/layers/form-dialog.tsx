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
  /** What `useForm` answers. */
  form: { submit: () => void; close?: () => void; busy: boolean; error?: string };
  title: ReactNode;
  description?: ReactNode;
  size?: keyof typeof WIDTHS;
  /** "Save", "Saving..." and "Cancel" unless they are given. */
  submitLabel?: string;
  busyLabel?: string;
  cancelLabel?: string;
  submitDisabled?: boolean;
  /** Sending destroys something or cannot be undone. */
  dangerous?: boolean;
  /** Further buttons, between the two. */
  actions?: ReactNode;
  submitOnEnter?: boolean;
  allowEscapeClose?: boolean;
  /** Where the focus goes afterwards, if not back to what opened the dialog. */
  leadsTo?: () => HTMLElement | null;
  /** The fields. */
  children: ReactNode;
}

const WIDTHS = { sm: '26rem', md: '32rem', lg: '42rem', xl: '56rem' };

/** A form in a dialog, open for as long as it is drawn. While it saves, only its close mark leaves it. */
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
        // A form either way, or the fields would be built anew, and lose the focus, when this changes.
        onSubmit={() => submitOnEnter && form.submit()}
      >
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          {description && <DialogDescription>{description}</DialogDescription>}
        </DialogHeader>
        <DialogBody busy={form.busy}>{children}</DialogBody>
        {form.error && (
          // Outside of what scrolls, or a long form would hide it.
          <div className="dialog-error">
            <Banner tone="danger">{form.error}</Banner>
          </div>
        )}
        <DialogFooter>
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
