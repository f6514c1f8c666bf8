import { afterAll, afterEach, vi } from 'vitest';
import { takeNotes, takePageErrors } from './failures.ts';

// What the file before has left: a worker can run several.
takeNotes();
takePageErrors();
afterAll(() => void vi.unstubAllEnvs());

afterEach(({ task }) => {
  const notes = takeNotes();
  if (task.result?.state === 'fail' && notes) console.error(notes);
  const errors = takePageErrors();
  if (errors.length > 0) throw new Error(`Uncaught in a page:\n${errors.join('\n')}`);
});
