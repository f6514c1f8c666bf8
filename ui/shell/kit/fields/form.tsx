import type { ComponentProps } from 'react';
import { sendOnceRead } from './typed-text.tsx';

interface FormProps extends Pick<ComponentProps<'form'>, 'ref' | 'className' | 'children' | 'onFocus'> {
  onSubmit: () => void;
}

/** Sent by its `type="submit"` button or by Enter. What is wrong the screen tells itself, not the browser. */
export const Form = ({ onSubmit, className = 'form', ...rest }: FormProps) => (
  <form
    {...rest}
    className={className}
    noValidate
    onSubmit={event => {
      event.preventDefault();
      event.stopPropagation(); // a dialog may stand inside another form
      sendOnceRead(event.currentTarget, onSubmit);
    }}
  />
);

/** The focus goes to the first field that is marked, in the form whose button was pressed. */
export function leadToMistake() {
  const form = document.activeElement?.closest('form, .dialog, .card') ?? document;
  form.querySelector<HTMLElement>('[aria-invalid="true"]:enabled')?.focus();
}
