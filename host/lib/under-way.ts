const underWay = new Set<Promise<unknown>>();

/** Quitting waits for this work, though its caller may not. */
export function finishBeforeEnd<T>(work: Promise<T>): Promise<T> {
  const tracked = work.finally(() => underWay.delete(tracked));
  underWay.add(tracked);
  return tracked;
}

export async function operationsDone() {
  while (underWay.size) await Promise.allSettled(underWay);
}
