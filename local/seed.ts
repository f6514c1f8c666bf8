import { parseArgs } from 'node:util';
import { openPool } from '../db/connection.ts';
import { Handle } from '../db/handle.ts';
import { inTurn } from './machine/data.ts';
import { fillCentre, SIZES } from './sample/centre.ts';
import { ALPHA } from './sample/index.ts';
import { startDatabase } from './services.ts';

/** `npm run seed -- --semesters 10000` adds as many to the sample centre, whether the application runs or not. */
const kinds = Object.keys(SIZES) as (keyof typeof SIZES)[];
const { values } = parseArgs({ options: Object.fromEntries(kinds.map(kind => [kind, { type: 'string' }])) });
const sizes = Object.fromEntries(Object.entries(values).map(([kind, count]) => [kind, Number(count)]));

const database = await inTurn(startDatabase);
const pool = openPool(database.url);
await new Handle(pool).transaction(db => fillCentre(db, ALPHA, sizes));
await pool.end();
await database.stop();
console.log('Added to the sample centre:', sizes);
