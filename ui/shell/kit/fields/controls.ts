import { type KeyboardEvent, type Ref, useImperativeHandle, useLayoutEffect, useRef } from 'react';

/** The controls of a form. `bind` gives each of them `add` as its `ref`. */
export class Controls {
  readonly #all = new Set<HTMLElement>();

  add = (control: HTMLElement | null) => {
    if (!control) return;
    this.#all.add(control);
    return () => {
      this.#all.delete(control);
    };
  };

  get haveUnreadable() {
    return Boolean(this.#first(isUnreadable));
  }

  /** Focuses the first control with an unreadable text, else the first that is marked as invalid. */
  leadToFault() {
    const fault = this.#first(isUnreadable) ?? this.#first(({ ariaInvalid }) => ariaInvalid === 'true');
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

const isUnreadable = (control: HTMLElement) => (control as HTMLInputElement).validity?.customError;

const inReadingOrder = (one: Node, other: Node) =>
  one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1;

/** With a `fault`, such as an unreadable text, the control's form can't be saved. Returns the control's `ref`. */
export function useUnreadable<Control extends HTMLInputElement | HTMLTextAreaElement | HTMLButtonElement>(
  ref: Ref<Control> | undefined,
  fault = '',
) {
  const control = useControl(ref);
  useLayoutEffect(() => control.current?.setCustomValidity(fault), [fault, control]);
  return control;
}

/** For a control that needs a `ref` of its own besides the caller's. */
export function useControl<Control extends HTMLElement>(ref: Ref<Control> | undefined) {
  const control = useRef<Control>(null);
  useImperativeHandle(ref, () => control.current as Control, []);
  return control;
}

/**
 * If the handler of this key moves the focus, the text is pasted there. V is recognised by its place on the keyboard,
 * since it writes another letter in Arabic.
 */
export const isPaste = ({ code, key, ctrlKey, metaKey, shiftKey }: KeyboardEvent) =>
  (code === 'KeyV' && (ctrlKey || metaKey)) || (key === 'Insert' && shiftKey);
