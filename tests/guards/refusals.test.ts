import { randomUUID } from 'node:crypto';
import { globSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { translate } from '../../common/texts.ts';
import type { CallFailure } from '../../host/bridge.ts';
import { errToMessage } from '../../ui/shell/data/errors.ts';
import { type Operation, startCentres } from './centres.ts';
import type { Rows } from './rows.ts';
import { variantsOf } from './variants.ts';

const { ours, old, operations: all, journal, signInAs, send, attempt } = await startCentres();
/** After signing out, every other call would be refused for that reason. */
const operations = all.filter(({ name }) => name !== 'auth.signOut');

/** Refused by the control service, with codes for which the screens have their own texts. */
const REFUSED_OUTSIDE = /^(support\..*|auth\.(createFirstAdmin|changePassword))$/;

/** Expects an Arabic text, even on a screen that has none of its own for the failure. */
function expectReason({ name }: Operation, failure: CallFailure | undefined, how: string) {
  if (!failure || REFUSED_OUTSIDE.test(name)) return;
  const text = errToMessage(failure, (key, params) => translate('ar', key, params));
  expect.soft(text, `${name} ${how}`).toMatch(/\p{Script=Arabic}/u);
}

const kindOf = (name: string) =>
  name.replace(/^(spare|next)(.)/, (_, __, letter) => letter.toLowerCase()) as keyof Rows;

/** For each row's id, other rows of its kind: in use if it is spare, spare if it is in use, and of earlier versions. */
const others = new Map(
  Object.entries(ours).map(([name, id]) => {
    const kind = kindOf(name);
    const twins = Object.entries(ours).filter(([other]) => other !== name && kindOf(other) === kind);
    const earlier = Object.entries(old).filter(([other]) => other.startsWith(kind));
    return [id, Object.fromEntries([...twins, ...earlier.map(([other, row]) => [other, row.id])])];
  }),
);

test('every refusal has an Arabic reason: missing rights, repeated calls, and rows that are gone, in use or old', async () => {
  for (const operation of operations) {
    const { name, value: valid } = operation;
    await send(name, valid);
    const again = await send(name, valid);
    await journal.undo();
    expectReason(operation, again.failure, 'a second time');

    const otherRows = (part: unknown) =>
      typeof part === 'string' && /^[\da-f-]{36}$/.test(part)
        ? { gone: randomUUID(), ...others.get(part) }
        : {};
    for (const { path, how, value } of variantsOf(valid, otherRows)) {
      expectReason(operation, (await attempt({ name, value })).failure, `${path}, ${how}`);
    }
  }
  await signInAs('staff@alpha.test');
  for (const operation of operations) expectReason(operation, (await attempt(operation)).failure, 'by staff');
});

test.each([
  ['teachers.create', { name: 'Samir', email: 'samir@example.test' }, /^teacher_email_taken$/],
  ['bookingCodes.create', { code: 'SAME' }, /^booking_code_taken$/],
  ['inventory.createProduct', { name: 'Notes', sku: 'N-1' }, /^(sku|product_code)_taken$/],
  ['memberships.createTier', { name: 'Gold', rank: 30 }, /^tier_(name|rank)_taken$/],
] as const)('%s tells the slower of two what is taken', async (name, value, taken) => {
  await signInAs(ours.ownerEmail);
  const answers = await Promise.all([send(name, value), send(name, value)]);
  await journal.undo();
  const [refusal, ...others] = answers.flatMap(({ failure }) => failure ?? []);
  expect(others).toEqual([]);
  expect((refusal?.reason ?? refusal?.code)?.toLowerCase()).toMatch(taken);
});

test('handlers refuse with a reason or a code', () => {
  for (const file of globSync('host/handlers/*.ts', { exclude: ['**/*.test.ts'] })) {
    expect.soft(readFileSync(file, 'utf8'), file).not.toMatch(/(?:throw|[?:]|=>) new Error\(/);
  }
});
