import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { projectFiles } from './support/project-files.ts';

/** Calls without `asShown` on purpose, of operations that other screens call with it. The keys are the reasons. */
const PLAIN_CALLS = {
  'only groups that take bookings': ['form-builder/FormPreview.tsx groups.list'],
  'old answers name subjects that are parked by now': ['booking-requests/answers.ts subjects.listPublic'],
};

/** A call of an operation: its name and its arguments. */
const USES = /(?<!typeof )\bapi\.(\w+\.\w+)(\((?:[^()]|\([^()]*\))*\))?/g;

test('a screen that asks for a list otherwise than the others do is named here', () => {
  const uses = projectFiles('ui/**/*.{ts,tsx}')
    .filter(file => !/\.test\.tsx?$/.test(file))
    .flatMap(file =>
      [...readFileSync(file, 'utf8').matchAll(USES)].map(([, operation = '', given = '']) => ({
        place: `${file.replace(/^ui\/(pages\/)?/, '')} ${operation}`,
        operation,
        isPlain: !given.includes('asShown'),
      })),
    );
  const askedAsShown = new Set(uses.filter(({ isPlain }) => !isPlain).map(({ operation }) => operation));
  const plain = uses.filter(({ operation, isPlain }) => isPlain && askedAsShown.has(operation));
  expect(plain.map(({ place }) => place).sort()).toEqual(Object.values(PLAIN_CALLS).flat().sort());
});
