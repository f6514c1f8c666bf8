import { afterEach } from 'vitest';
import { takeNotes } from './failures.ts';

afterEach(({ task }) => {
  const notes = takeNotes();
  if (task.result?.state === 'fail' && notes) console.error(notes);
});
