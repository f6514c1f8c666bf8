import { type KeyboardEvent, type Ref, useImperativeHandle, useLayoutEffect, useRef } from 'react';

/**
 * The controls of a form, wherever they stand: `bind` hands each of them `add` as its `ref`. One whose text means
 * nothing tells by `useUnread`.
 */
export class Controls {
  readonly #all = new Set<HTMLElement>();

  add = (control: HTMLElement | null) => {
    if (!control) return;
    this.#all.add(control);
    return () => {
      this.#all.delete(control);
    };
  };

  get haveUnread() {
    return Boolean(this.#first(isUnread));
  }

  /** The focus goes to the first whose text means nothing, or else to the first that is marked. */
  leadToFault() {
    const fault = this.#first(isUnread) ?? this.#first(({ ariaInvalid }) => ariaInvalid === 'true');
    fault?.focus();
  }

  leadToFirst() {
    this.#first(() => true)?.focus();
  }

  #first(isMeant: (control: HTMLElement) => boolean) {
    const meant = [...this.#all].filter(control => control.matches(':enabled') && isMeant(control));
    return meant.sort(inReadingOrder)[0];
  }
}

const isUnread = (control: HTMLElement) => (control as HTMLInputElement).validity?.customError;

const inReadingOrder = (one: Node, other: Node) =>
  one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1;

/** For a control that can show what is not its value: `fault` says why it isn't. Answers the control's own `ref`. */
export function useUnread<Control extends HTMLInputElement | HTMLTextAreaElement | HTMLButtonElement>(
  ref: Ref<Control> | undefined,
  fault = '',
) {
  const control = useControl(ref);
  useLayoutEffect(() => control.current?.setCustomValidity(fault), [fault, control]);
  return control;
}

/** For a control that needs its element itself, beside the form that it is bound to. */
export function useControl<Control extends HTMLElement>(ref: Ref<Control> | undefined) {
  const control = useRef<Control>(null);
  useImperativeHandle(ref, () => control.current as Control, []);
  return control;
}

/**
 * The focus can still go on to where the text belongs, and it is pasted there. V is known by its place on the
 * keyboard, for in Arabic it writes another letter.
 */
export const isPaste = ({ code, key, ctrlKey, metaKey, shiftKey }: KeyboardEvent) =>
  (code === 'KeyV' && (ctrlKey || metaKey)) || (key === 'Insert' && shiftKey);
