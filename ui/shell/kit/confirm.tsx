import { CircleQuestionMark, TriangleAlert } from 'lucide-react';
import { createContext, type ReactNode, useCallback, useContext, useRef, useState } from 'react';
import { useLanguage } from '../contexts/language.tsx';
import { Button } from './button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from './dialog.tsx';
import { IconTile } from './icon-tile.tsx';

export interface ConfirmOptions {
  title: string;
  body?: ReactNode;
  confirmText?: string;
  cancelText?: string;
  /** The action destroys something or cannot be undone. */
  dangerous?: boolean;
}

type Confirm = (options: ConfirmOptions) => Promise<boolean>;

const ConfirmContext = createContext<Confirm | null>(null);

/** `if (await confirm({ title })) …`: true only when the person pressed the confirming button. */
export function useConfirm() {
  const confirm = useContext(ConfirmContext);
  if (!confirm) throw new Error('useConfirm must be used inside <ConfirmProvider>');
  return confirm;
}

export function ConfirmProvider({ children }: { children: ReactNode }) {
  const [request, setRequest] = useState<ConfirmOptions | null>(null);
  const waiting = useRef<(answer: boolean) => void>(undefined);

  const confirm = useCallback<Confirm>(options => {
    waiting.current?.(false);
    setRequest(options);
    return new Promise(resolve => {
      waiting.current = resolve;
    });
  }, []);

  const answer = (confirmed: boolean) => {
    waiting.current?.(confirmed);
    waiting.current = undefined;
    setRequest(null);
  };

  return (
    <ConfirmContext value={confirm}>
      {children}
      {request && (
        <ConfirmDialog open {...request} onConfirm={() => answer(true)} onCancel={() => answer(false)} />
      )}
    </ConfirmContext>
  );
}

interface ConfirmDialogProps extends ConfirmOptions {
  open: boolean;
  onConfirm: () => void;
  onCancel: () => void;
}

export function ConfirmDialog({
  open,
  onConfirm,
  onCancel,
  title,
  body,
  confirmText,
  cancelText,
  dangerous = false,
}: ConfirmDialogProps) {
  const { t } = useLanguage();
  const confirmButton = useRef<HTMLButtonElement>(null);
  return (
    <Dialog open={open} onOpenChange={onCancel}>
      <DialogContent
        role="alertdialog"
        className="confirm"
        allowOutsideClose
        allowEscapeClose
        hideClose
        onOpenAutoFocus={event => {
          event.preventDefault();
          confirmButton.current?.focus();
        }}
      >
        <DialogHeader>
          <IconTile
            icon={dangerous ? TriangleAlert : CircleQuestionMark}
            tone={dangerous ? 'danger' : 'primary'}
            size="lg"
          />
          <DialogTitle>{title}</DialogTitle>
          {body && (
            <DialogDescription asChild>
              {typeof body === 'string' ? <p>{body}</p> : <div>{body}</div>}
            </DialogDescription>
          )}
        </DialogHeader>
        <DialogFooter>
          <Button onClick={onCancel}>{cancelText ?? t('common.cancel')}</Button>
          <Button ref={confirmButton} variant={dangerous ? 'danger' : 'primary'} onClick={onConfirm}>
            {confirmText ?? t('common.confirm')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
