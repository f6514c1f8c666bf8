import { afterEach, vi } from 'vitest';
import { correctClock } from '../../common/clock.ts';
import { takeNotes, takePageErrors } from './failures.ts';
import { running } from './running.ts';

// What the worker's last file has left. Its `afterAll` isn't called if it fails early, or if all its tests are skipped.
for (const stop of running) await stop();
vi.unstubAllEnvs();
correctClock(0);
takeNotes();
takePageErrors();

afterEach(({ task }) => {
  const notes = takeNotes();
  if (task.result?.state === 'fail' && notes) console.error(notes);
  const errors = takePageErrors();
  if (errors.length > 0) throw new Error(`Uncaught in a page:\n${errors.join('\n')}`);
});
