import type { ReactNode } from 'react';

/** What `print()` puts on paper, everything around it left out; on the screen it looks the same. */
export const Paper = ({ children }: { children: ReactNode }) => (
  <article className="paper">{children}</article>
);
