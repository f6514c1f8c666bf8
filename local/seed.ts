import { resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { DATA, inTurn } from './machine/data.ts';
import { startDatabase } from './services.ts';

/**
 * `npm run seed` makes this machine's database anew, with a new sample in place of all that it holds; `-- --large`
 * with a large one. `--data` names the folder of another start.
 */
const { values } = parseArgs({ options: { large: { type: 'boolean' }, data: { type: 'string' } } });

const data = resolve(values.data ?? DATA);
const size = values.large ? 'large' : 'ordinary';
const database = await inTurn(() => startDatabase(data, { anew: true, size }));
await database.stop();
console.log('The sample centre is new. If the application is open, start it again.');
