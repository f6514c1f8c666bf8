/*
 * Runs the example operations and reads the rows they add to `activity_log`. `tell` puts an entry
 * into Arabic the way the activity page does, and the name in the stored English description must
 * still be in the result.
 */
import { expect, test } from 'vitest';
import { translate } from '../../common/texts.ts';
import type { ActivityEntry } from '../../host/handlers/activity.ts';
import { activitySubject, describeActivity } from '../../ui/pages/activity/entry.ts';
import { startCentres } from './centres.ts';

const { ours, operations, attempt } = await startCentres();

const NAME = /alpha-[\w-]+|\S+@\S+/g;

/** How an Arabic screen shows an entry, which the host stores in English. */
const tell = (entry: ActivityEntry) =>
  [
    describeActivity(entry.action, entry.description, (key, params) => translate('ar', key, params)),
    activitySubject(entry),
  ].join(' ');

test('the log tells to whom something was done', async () => {
  const actions = new Set<string>();
  for (const { name, value } of operations) {
    const { changes } = await attempt({ name, value });
    for (const { row } of changes.filter(({ table }) => table === 'activity_log')) {
      const entry = JSON.parse(row);
      const { action, description } = entry;
      const told = tell(entry);
      // The owner's address is taken out first, as it would otherwise pass for the person
      // concerned. A description without a name gives `''`, which every text contains.
      const [whom] = description.replace(ours.ownerEmail, '').match(NAME) ?? [''];
      expect.soft(told, name).toContain(whom);
      actions.add(action);
    }
  }
  // Without log entries the loop would check nothing and pass.
  expect(actions.size).toBeGreaterThan(20);
});
