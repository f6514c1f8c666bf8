import { CircleQuestionMark, TriangleAlert } from 'lucide-react';
import { createContext, type ReactNode, useCallback, useContext, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useLanguage } from '../../contexts/language.tsx';
import { Button } from '../button.tsx';
import { IconTile } from '../content/icon-tile.tsx';
import { isWriting, lastWritten } from '../writing.ts';
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from './dialog.tsx';

interface Choice {
  id: string;
  text: string;
  hint?: ReactNode;
}

export interface ConfirmOptions {
  title: string;
  body?: ReactNode;
  confirmText?: string;
  cancelText?: string;
  /** The action destroys something or can't be undone. */
  dangerous?: boolean;
  /** Enter cancels instead of confirming. It always does if the user was typing when the question came. */
  careful?: boolean;
  /** After cancelling, the focus returns to the field in which the user typed last, not to the button he pressed. */
  midWriting?: boolean;
  /** Another button, for a less drastic action. */
  instead?: { text: string; action: () => unknown };
  /**
   * Several answers instead of the confirming button. Enter chooses none of them. The last one stays in view below a long
   * list: it is for "none of these".
   */
  choices?: Choice[];
  onChoose?: (id: string) => unknown;
  /**
   * Neither Enter nor a space nor a click outside answers it: for questions that come while the user goes on with the next
   * row.
   */
  staysOpen?: boolean;
  /** No question, but something to read. Only its one button closes it. */
  isMessage?: boolean;
}

interface Question extends ConfirmOptions {
  /** Runs after the confirmation, while the dialog stays open. It can't ask anything. If it fails, so does `confirm`. */
  action?: () => Promise<unknown>;
  /** Gets the action's failure instead, and the dialog stays open for another try. */
  onFailed?: (error: unknown) => void;
  /** If it becomes true, the question is closed as if it had been confirmed. */
  needless?: Promise<boolean>;
}

interface Asked {
  question: Question;
  answer: (confirmed: boolean) => void;
  busy?: boolean;
}

type Confirm = (question: Question) => Promise<boolean>;

const ConfirmContext = createContext<Confirm | null>(null);

/** `if (await confirm({ title })) …`: true only if the user pressed the confirming button. */
export function useConfirm() {
  const confirm = useContext(ConfirmContext);
  if (!confirm) throw new Error('useConfirm must be used inside <ConfirmProvider>');
  return confirm;
}

export function ConfirmProvider({ children }: { children: ReactNode }) {
  const [shown, setShown] = useState<Asked>();
  const last = useRef<Promise<unknown>>(Promise.resolve());

  const confirm = useCallback<Confirm>(question => {
    async function ask(): Promise<boolean> {
      // Waits until a menu that has just closed has focused its button, to which this dialog returns the focus too.
      for (let turn = 0; turn < 2; turn++) await new Promise(resolve => setTimeout(resolve));
      const { promise, resolve: answer } = Promise.withResolvers<boolean>();
      setShown({ question, answer });
      question.needless?.then(isNeedless => isNeedless && answer(true));
      if (!(await promise)) return false;
      if (!question.action) return true;
      setShown({ question, answer, busy: true });
      try {
        await question.action();
        return true;
      } catch (error) {
        if (!question.onFailed) throw error;
        question.onFailed(error);
        return ask();
      }
    }
    const answered = last.current.then(ask).finally(() => flushSync(() => setShown(undefined)));
    last.current = answered.catch(() => {}); // the next question waits for this answer
    return answered;
  }, []);

  return (
    <ConfirmContext value={confirm}>
      {children}
      {shown && (
        <ConfirmDialog
          open
          {...shown.question}
          busy={shown.busy}
          onConfirm={() => shown.answer(true)}
          onCancel={() => shown.answer(false)}
        />
      )}
    </ConfirmContext>
  );
}

interface ConfirmDialogProps extends ConfirmOptions {
  open: boolean;
  /** The confirmed action is under way, and can't be cancelled. */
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
  staysOpen = false,
  isMessage = false,
}: ConfirmDialogProps) {
  const { t } = useLanguage();
  const cancel = useRef<HTMLButtonElement>(null);
  const yes = useRef<HTMLButtonElement>(null);
  const confirmed = useRef(false);
  const answerOf = ({ id, text, hint }: Choice) => (
    <button
      key={id}
      type="button"
      className="choice"
      onClick={() => {
        onCancel();
        onChoose?.(id);
      }}
    >
      <bdi>{text}</bdi>
      {hint && <span className="muted font-normal text-sm">{hint}</span>}
    </button>
  );
  return (
    <Dialog open={open} onOpenChange={busy ? undefined : onCancel}>
      <DialogContent
        role="alertdialog"
        className="confirm"
        allowOutsideClose={!isMessage && !staysOpen}
        allowEscapeClose={!isMessage}
        hideClose
        leadsTo={() => (midWriting && !confirmed.current ? lastWritten() : null)}
        onOpenAutoFocus={event => {
          event.preventDefault();
          const isSafe = careful || isWriting() || !yes.current;
          if (staysOpen || (isSafe && isMessage))
            (event.target as HTMLElement).focus(); // a typed space would close it unread
          else (isSafe ? cancel : yes).current?.focus();
        }}
        onKeyDown={event => {
          // Typed for the field behind it: the next space would press the focused button, unread.
          if (/^\S$/.test(event.key)) event.currentTarget.focus();
        }}
      >
        <DialogHeader>
          <IconTile
            icon={dangerous || isMessage ? TriangleAlert : CircleQuestionMark}
            tone={isMessage ? 'warning' : dangerous ? 'danger' : 'primary'}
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
          <>
            <DialogBody className="pt-0 pb-2">{choices.slice(0, -1).map(answerOf)}</DialogBody>
            <div className="grid px-6 pt-2 pb-5">{choices.slice(-1).map(answerOf)}</div>
          </>
        )}
        <DialogFooter>
          {!isMessage && (
            <Button ref={cancel} disabled={busy} onClick={onCancel}>
              {cancelText ?? t('common.cancel')}
            </Button>
          )}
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
              ref={yes}
              variant={dangerous ? 'danger' : 'primary'}
              busy={busy}
              onClick={() => {
                confirmed.current = true;
                onConfirm();
              }}
            >
              {confirmText ?? t(isMessage ? 'common.ok' : 'common.confirm')}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
