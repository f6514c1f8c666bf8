import type { ComponentProps, KeyboardEvent } from 'react';

interface FormProps extends Pick<ComponentProps<'form'>, 'ref' | 'className' | 'children' | 'onFocus'> {
  onSubmit: () => void;
}

/** Submitted by its button or by Enter, except in a search field. The browser's own validation is off. */
export const Form = ({ onSubmit, className = 'form', ...rest }: FormProps) => (
  <form
    {...rest}
    className={className}
    noValidate
    onKeyDown={keepSearch}
    onSubmit={event => {
      event.preventDefault();
      event.stopPropagation(); // a dialog can be inside another form
      onSubmit();
    }}
  />
);

function keepSearch(event: KeyboardEvent) {
  if (event.key === 'Enter' && (event.target as Element).matches('[type=search]')) event.preventDefault();
}
