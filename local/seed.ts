import { resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { DATA, oneAtATime } from './machine/data.ts';
import { startDatabase } from './services.ts';

/** `npm run seed` replaces all data on this machine by a new sample. `--data` is the same as for `npm start`. */
const { values } = parseArgs({ options: { large: { type: 'boolean' }, data: { type: 'string' } } });

const data = resolve(values.data ?? DATA);
const size = values.large ? 'large' : 'ordinary';
const database = await oneAtATime(() => startDatabase(data, { anew: true, size }));
await database.stop();
console.log('The sample centre is new. If the application is open, start it again.');
