import { type ComponentType, type ReactNode, useEffect, useState } from 'react';

/**
 * A component whose code is loaded when it is first shown. Unlike with React's `lazy`, it is there as soon as its code is:
 * React shows what a `Suspense` has waited for up to 300 ms late.
 */
export function onDemand<P extends object>(
  load: () => Promise<{ default: ComponentType<P> }>,
  waiting: ReactNode = <div className="page-loading" aria-busy />,
) {
  let code: { default: ComponentType<P> } | undefined;
  return (props: P) => {
    const [shown, show] = useState(code);
    useEffect(() => {
      if (shown) return;
      const keep = (loaded: typeof code) => {
        code = loaded;
        show(loaded);
      };
      const fail = (error: unknown) =>
        show(() => {
          throw error; // so that the page's `PageBoundary` catches it
        });
      load().then(keep, fail);
    }, [shown]);
    return shown ? <shown.default {...props} /> : waiting;
  };
}
