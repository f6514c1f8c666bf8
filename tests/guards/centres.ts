import { afterEach, expect, vi } from 'vitest';
import type { CallFailure, OperationName } from '../../host/bridge.ts';
import { packArguments } from '../../host/packing.ts';
import { PASSWORD } from '../../local/sample/index.ts';
import { ALPHA, BETA, startCentre } from '../support/centre.ts';
import { type Example, examples, MEETING_APP, NEW_PASSWORD } from './examples.ts';
import { type Change, startJournal } from './journal.ts';
import { furnish, PORTAL_TOKEN, type Rows } from './rows.ts';

export interface Operation extends Example {
  name: OperationName;
  /** The arguments as the bridge packs them. */
  value: unknown;
}

export interface Outcome {
  reply?: unknown;
  failure?: CallFailure;
  changes: Change[];
}

export const operationsOn = (rows: Rows) =>
  Object.entries(examples(rows)).flatMap(([group, methods]) =>
    Object.entries<Example>(methods).map(
      ([method, example]): Operation => ({
        ...example,
        name: `${group}.${method}` as OperationName,
        value: packArguments(group, method, example.args),
      }),
    ),
  );

/**
 * Two centres with data. Alpha's computer uses the shared database login, so that only the operations keep them apart.
 * After each test, the host's log must contain no secret.
 */
export async function startCentres() {
  vi.setConfig({ testTimeout: 180_000 }); // hundreds of calls in one test
  const centre = await startCentre({ ownLogins: false });
  const { ground, host, api, make, query } = centre;
  await query('delete from branches');
  const [ours, theirs] = await Promise.all([furnish(ground, ALPHA, 'alpha'), furnish(ground, BETA, 'beta')]);
  const [old] = await Promise.all([make.earlierCentre(ALPHA), make.earlierCentre(BETA)]);
  await ground.pointAtStandIns();
  await api.integrations.zoomConnect({ accountId: 'account', ...MEETING_APP });
  await api.integrations.teamsConnect({ azureTenantId: 'directory', ...MEETING_APP });
  const journal = await startJournal(ground.database);
  let user: string | null = ours.ownerEmail;

  async function signInAs(email: string | null) {
    user = email;
    await (email ? host.signIn(email) : api.auth.signOut());
    await journal.undo();
  }

  const send = (name: OperationName, value: unknown): Promise<Omit<Outcome, 'changes'>> =>
    host.call(name, value).then(
      reply => ({ reply }),
      failure => ({ failure }),
    );

  /** Makes a call and undoes its changes. */
  async function attempt({ name, value }: Pick<Operation, 'name' | 'value'>): Promise<Outcome> {
    const answer = await send(name, value);
    const changes = await journal.undo();
    if (!answer.failure && (name === 'auth.signIn' || name === 'auth.signOut')) await signInAs(user);
    return { ...answer, changes };
  }

  /** The secrets that the text contains. */
  async function secretsIn(text: string) {
    const sessions = await query<{ token: string }>('select token from session');
    const ofCentre = ['any-password', 'any-token', MEETING_APP.clientSecret, PORTAL_TOKEN];
    const ofPeople = [PASSWORD, NEW_PASSWORD, ours.cancelToken, ours.prepaidCode];
    return [...ofCentre, ...ofPeople, ...sessions.map(({ token }) => token), 'morvelo_app:'].filter(secret =>
      text.includes(secret),
    );
  }

  afterEach(async () => expect(await secretsIn(host.log)).toEqual([]));

  const operations = operationsOn(ours);
  return { ...centre, ours, theirs, old, operations, journal, signInAs, send, attempt, secretsIn };
}

/** For `test.each`: a test for each group of the bridge. */
export const byGroup = (operations: Operation[]) => [
  ...Map.groupBy(operations, ({ name }) => name.slice(0, name.indexOf('.'))),
];
