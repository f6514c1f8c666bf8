const underWay = new Set<Promise<unknown>>();

/** The application doesn't quit before this work is done. */
export function finishBeforeEnd<T>(work: Promise<T>): Promise<T> {
  const tracked = work.finally(() => underWay.delete(tracked));
  underWay.add(tracked);
  return tracked;
}

export async function operationsDone() {
  while (underWay.size) await Promise.allSettled(underWay);
}
