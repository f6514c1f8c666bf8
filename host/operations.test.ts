/*
 * Compares the operations that the `Operations` type promises with those registered at run time.
 * Types are gone by then, so the first test reads the source text of `operations.ts` and looks up
 * each `typeof` name among the handlers' exports.
 */
import { readFileSync } from 'node:fs';
import { beforeAll, expect, test } from 'vitest';
import { authOperations } from './handlers/auth.ts';
import { registerAllHandlers } from './handlers/index.ts';
import { register } from './lib/registry.ts';

const modules = import.meta.glob<Record<string, object>>(['./handlers/**/*.ts', '!**/*.test.ts'], {
  eager: true,
});

beforeAll(registerAllHandlers);

test('every operation that the types offer is registered', () => {
  const exported: Record<string, object> = Object.assign({}, ...Object.values(modules));
  const list = readFileSync(new URL('operations.ts', import.meta.url), 'utf8');
  // Depends on the layout: two spaces, the group, a colon, and the type up to a semicolon.
  const offered = [...list.matchAll(/^ {2}(\w+):([^;]+);/gm)].flatMap(([, group, type = '']) =>
    [...type.matchAll(/typeof (\w+)/g)].flatMap(([, name = '']) => {
      expect(exported).toHaveProperty(name);
      return Object.keys(exported[name] ?? {}).map(method => `${group}.${method}`);
    }),
  );
  // Guards the next check, which an empty list would pass if the pattern stopped matching.
  expect(offered).toContain('semesters.create');
  expect(offered.filter(isFree)).toEqual([]);
});

/** A name can be registered only once. */
function isFree(name: string) {
  const [group, method = ''] = name.split('.');
  try {
    // A free name is taken by this very call, so asking again would give false.
    register(group as 'auth', { [method]: () => null });
    return true;
  } catch {
    return false;
  }
}

test('the types refuse a registration that would mix up the session and the value', () => {
  const { me, signIn } = authOperations;
  // @ts-expect-error: the caller's value would be taken for the session
  expect(() => register('auth', { me }, ['me'])).toThrow('twice');
  // @ts-expect-error: the session would be taken for the caller's value
  expect(() => register('auth', { signIn })).toThrow('twice');
});
