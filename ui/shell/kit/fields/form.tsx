import type { ComponentProps, KeyboardEvent } from 'react';

interface FormProps extends Pick<ComponentProps<'form'>, 'ref' | 'className' | 'children' | 'onFocus'> {
  onSubmit: () => void;
}

/**
 * Submitted by its button or by Enter, except in a search field. From a field with `enterKeyHint="next"`, Enter leads to
 * the next one. The browser's own validation is off.
 */
export const Form = ({ onSubmit, className = 'form', ...rest }: FormProps) => (
  <form
    {...rest}
    className={className}
    noValidate
    onKeyDown={pressEnter}
    onSubmit={event => {
      event.preventDefault();
      event.stopPropagation(); // a dialog can be inside another form
      onSubmit();
    }}
  />
);

function pressEnter(event: KeyboardEvent) {
  const field = event.target as HTMLInputElement;
  if (event.key !== 'Enter' || !field.matches('input')) return;
  // An Enter that is held would save what it has led to.
  if (event.repeat || field.type === 'search') return event.preventDefault();
  if (field.enterKeyHint !== 'next') return;
  event.preventDefault();
  const fields = [...(field.form as HTMLFormElement).querySelectorAll('input')];
  fields[fields.indexOf(field) + 1]?.select();
}
