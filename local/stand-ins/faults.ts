/** Mail servers and gateways sometimes refuse a message for now, drop the connection, or never answer. */
export const FAULTS = ['refuses', 'resets', 'hangs'] as const;
export type Fault = (typeof FAULTS)[number];

/** One in six messages fails, beginning with the first. */
const FAULT_EVERY = 6;

/** How many connections or calls a service accepts at a time. */
export const USUAL_LIMIT = 2;

/** Routers drop connections that are idle for long. */
export const IDLE_TIMEOUT_MS = 1000;

export function createFaults(fault: Fault | null = null) {
  let count = 0;
  return {
    /** With null no message fails. */
    behave(next: Fault | null) {
      fault = next;
      count = 0;
    },
    /** The next message's fault, if any. */
    next: () => (count++ % FAULT_EVERY === 0 ? fault : null),
  };
}
