import { createElement, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { useAction, useOperation } from './operations.ts';
import { refreshInPauses } from './outdated.ts';

export type Probe = typeof probe;

/** A component that renders nothing. The test answers its calls in any order. */
const probe = {
  calls: [] as PromiseWithResolvers<string>[],
  /** Every render, as "subject: what is shown". */
  drawn: [] as string[],
  ask: (_subject: string) => {},
  keepPrevious: false,
  pollMs: 3000 as number | undefined,
  hasBeginning: false,
  operation: {} as ReturnType<typeof useOperation<string>>,
  save: async (..._values: string[]) => false,
};

function call(subject: string) {
  const pending = { subject, ...Promise.withResolvers<string>() };
  probe.calls.push(pending);
  return pending.promise;
}

function Screen() {
  const [subject, setSubject] = useState('a');
  probe.operation = useOperation(() => call(subject), [subject], {
    silent: true,
    pollMs: probe.pollMs,
    keepPrevious: probe.keepPrevious,
    beginning: probe.hasBeginning ? () => call(subject) : undefined,
  });
  probe.save = useAction((...values: string[]) => call(values.join()));
  probe.ask = next => flushSync(() => setSubject(next));
  const { data = '', isPart, loading, busy, error } = probe.operation;
  const shown = [data, isPart && 'in part', loading ? 'loading' : busy && 'busy', error];
  probe.drawn.push(`${subject}: ${shown.filter(Boolean).join(', ')}`);
  return null;
}

Object.assign(window, { probe });
flushSync(() => createRoot(document.createElement('div')).render(createElement(Screen)));
refreshInPauses();
