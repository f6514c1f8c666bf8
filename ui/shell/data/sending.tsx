import { LoaderCircle } from 'lucide-react';
import { toast } from 'sonner';

/** One for each round of messages that is going out. It becomes true if nothing is left to do. */
const outcomes = new Set<Promise<boolean>>();

/** Shows the text and a spinner until the messages are out. Meanwhile, the user is asked before the window closes. */
export async function whileSending<T>(text: string, sent: Promise<T>, isSettled: (result: T) => boolean) {
  // Sonner's own `loading` can't be closed, and with five lessons it covers a page's last buttons for minutes.
  const spinner = toast(text, {
    icon: <LoaderCircle className="spin" />,
    duration: Number.POSITIVE_INFINITY,
  });
  const outcome = sent.then(isSettled, () => false);
  outcomes.add(outcome);
  await outcome;
  outcomes.delete(outcome);
  toast.dismiss(spinner);
  return sent;
}

export const isSending = () => outcomes.size > 0;

/** Resolves when all messages are out: true if nothing is left to do. */
export const allSent = async () => (await Promise.all(outcomes)).every(Boolean);

/** After the user has agreed to close the window: he isn't asked again. */
export const forgetSending = () => outcomes.clear();
