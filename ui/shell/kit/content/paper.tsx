import type { ReactNode } from 'react';

/** `print()` prints only this part of the page. */
export const Paper = ({ children }: { children: ReactNode }) => (
  <article className="paper printed">{children}</article>
);
