import { CircleQuestionMark, TriangleAlert } from 'lucide-react';
import { createContext, type ReactNode, useCallback, useContext, useRef, useState } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { Button } from '../button.tsx';
import { IconTile } from '../content/icon-tile.tsx';
import { lastWritten } from '../lost-focus.ts';
import { rest, SLIDE_MS } from '../stray-presses.ts';
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from './dialog.tsx';

export interface ConfirmOptions {
  title: string;
  body?: ReactNode;
  confirmText?: string;
  cancelText?: string;
  /** The action destroys something or cannot be undone. */
  dangerous?: boolean;
  /** Enter keeps everything as it is. */
  careful?: boolean;
  /** It comes in the middle of writing: keeping everything as it is leads back there, and not to what was pressed. */
  midWriting?: boolean;
  /** A milder step, offered beside the confirming button. */
  instead?: { text: string; action: () => unknown };
  /** Several answers in place of the confirming button. Enter takes none of them. */
  choices?: { id: string; text: string; hint?: ReactNode }[];
  onChoose?: (id: string) => unknown;
}

interface Question extends ConfirmOptions {
  /** Runs on a yes, and the dialog stays, busy, until it has ended. Its failure is the failure of `confirm`. */
  action?: () => Promise<unknown>;
  /** Takes the action's failure instead, and the question stays for another try. */
  onFailed?: (error: unknown) => void;
}

type Confirm = (question: Question) => Promise<boolean>;

const ConfirmContext = createContext<Confirm | null>(null);

/** `if (await confirm({ title })) …`: true only when the person pressed the confirming button. */
export function useConfirm() {
  const confirm = useContext(ConfirmContext);
  if (!confirm) throw new Error('useConfirm must be used inside <ConfirmProvider>');
  return confirm;
}

export const isAsking = () => document.querySelector('.confirm') !== null;

export function ConfirmProvider({ children }: { children: ReactNode }) {
  const [shown, setShown] = useState<{ question: Question; busy?: boolean }>();
  const answer = useRef<(confirmed: boolean) => void>(undefined);

  const confirm = useCallback<Confirm>(async function ask(question): Promise<boolean> {
    // A menu that has just closed is about to give the focus back to its button, where the answer leads too.
    if (document.activeElement === document.body) await new Promise(resolve => setTimeout(resolve));
    answer.current?.(false);
    const { promise, resolve } = Promise.withResolvers<boolean>();
    answer.current = resolve;
    setShown({ question });
    try {
      const confirmed = await promise;
      if (confirmed && question.action) {
        setShown({ question, busy: true });
        await question.action();
      }
      return confirmed;
    } catch (error) {
      if (!question.onFailed || answer.current !== resolve) throw error;
      question.onFailed(error);
      return ask(question);
    } finally {
      if (answer.current === resolve) setShown(undefined); // unless the next question stands there by now
    }
  }, []);

  return (
    <ConfirmContext value={confirm}>
      {children}
      {shown && (
        <ConfirmDialog
          open
          {...shown.question}
          busy={shown.busy}
          onConfirm={() => answer.current?.(true)}
          onCancel={() => answer.current?.(false)}
        />
      )}
    </ConfirmContext>
  );
}

/** A press that was meant for the page, or for the question before, would choose one of these. */
function restAtFirst(choices: HTMLElement | null) {
  if (choices) rest(choices, SLIDE_MS);
}

interface ConfirmDialogProps extends ConfirmOptions {
  open: boolean;
  /** What was confirmed is under way, and can't be called off. */
  busy?: boolean;
  onConfirm: () => void;
  onCancel: () => void;
}

export function ConfirmDialog({
  open,
  busy,
  onConfirm,
  onCancel,
  title,
  body,
  confirmText,
  cancelText,
  dangerous = false,
  careful = false,
  midWriting = false,
  instead,
  choices,
  onChoose,
}: ConfirmDialogProps) {
  const { t } = useLanguage();
  const usual = useRef<HTMLButtonElement>(null);
  const confirmed = useRef(false);
  const isCancelUsual = careful || Boolean(choices);
  return (
    <Dialog open={open} onOpenChange={busy ? undefined : onCancel}>
      <DialogContent
        role="alertdialog"
        className="confirm"
        allowOutsideClose
        allowEscapeClose
        hideClose
        leadsTo={() => (midWriting && !confirmed.current ? lastWritten() : null)}
        onOpenAutoFocus={event => {
          event.preventDefault();
          usual.current?.focus();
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
        {choices && (
          <DialogBody ref={restAtFirst} className="pt-0">
            {choices.map(({ id, text, hint }) => (
              <button
                key={id}
                type="button"
                className="choice h-auto min-h-12 flex-col items-start gap-0.5 px-4 py-2.5 text-start"
                onClick={() => {
                  onCancel();
                  onChoose?.(id);
                }}
              >
                <bdi>{text}</bdi>
                {hint && <span className="muted font-normal text-sm">{hint}</span>}
              </button>
            ))}
          </DialogBody>
        )}
        <DialogFooter>
          <Button ref={isCancelUsual ? usual : undefined} disabled={busy} onClick={onCancel}>
            {cancelText ?? t('common.cancel')}
          </Button>
          {instead && (
            <Button
              disabled={busy}
              onClick={() => {
                onCancel();
                instead.action();
              }}
            >
              {instead.text}
            </Button>
          )}
          {!choices && (
            <Button
              ref={isCancelUsual ? undefined : usual}
              variant={dangerous ? 'danger' : 'primary'}
              busy={busy}
              onClick={() => {
                confirmed.current = true;
                onConfirm();
              }}
            >
              {confirmText ?? t('common.confirm')}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
