/** The errors of the calls that fail. */
export const refusals = async (calls: Promise<unknown>[]) =>
  (await Promise.allSettled(calls)).flatMap(call => (call.status === 'rejected' ? [call.reason] : []));
