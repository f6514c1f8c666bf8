/** Of calls that are under way together, the errors of those that fail, in the order of the calls. */
export const refusals = async (calls: Promise<unknown>[]) =>
  (await Promise.allSettled(calls)).flatMap(call => (call.status === 'rejected' ? [call.reason] : []));
