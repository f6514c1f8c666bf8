import type { ComponentProps, KeyboardEvent } from 'react';

interface FormProps extends Pick<ComponentProps<'form'>, 'ref' | 'className' | 'children' | 'onFocus'> {
  onSubmit: () => void;
}

/**
 * Sent by its `type="submit"` button or by Enter, but not from a search within it. What is wrong the screen tells
 * itself, not the browser.
 */
export const Form = ({ onSubmit, className = 'form', ...rest }: FormProps) => (
  <form
    {...rest}
    className={className}
    noValidate
    onKeyDown={keepSearch}
    onSubmit={event => {
      event.preventDefault();
      event.stopPropagation(); // a dialog may stand inside another form
      onSubmit();
    }}
  />
);

function keepSearch(event: KeyboardEvent) {
  if (event.key === 'Enter' && (event.target as Element).matches('[type=search]')) event.preventDefault();
}
