import { setTimeout as sleep } from 'node:timers/promises';
import { type Measure, time } from './measure.ts';

/** The user took 15 seconds to fill in the form, so the connection was idle. */
export const idleSave: Measure = async ground => {
  const host = await ground.startHost();
  await host.signIn('admin@alpha.test'); // unlike an owner's, an admin's permissions are looked up
  const save = () =>
    host.api.semesters.create({ name: 'صيف', startDate: '2027-07-01', endDate: '2027-08-31' });
  await save();
  ground.database.delay(50);
  await sleep(15_000);
  const idleSaveMs = await time(save);
  return {
    figures: { idleSaveMs },
    lines: [`save after 15 idle seconds, 50 ms away: ${idleSaveMs} ms (aim 150)`],
  };
};
