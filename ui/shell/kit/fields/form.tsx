import type { ComponentProps } from 'react';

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
      onSubmit();
    }}
  />
);
