import { searcher } from '../../../common/search.ts';
import type { VerticalT } from '../../shell/contexts/language.tsx';
import { ACTIONS, type Action, rightName, splitKey, wordFor } from '../../shell/display/rights.ts';

const CATEGORIES = [
  'core',
  'academic',
  'bookings',
  'attendance',
  'exams',
  'memberships',
  'inventory',
  'forms',
  'users',
  'system',
];

export interface MatrixRow {
  page: string;
  label: string;
  category: string;
  /** The permission key of each checkbox. */
  cells: Partial<Record<Action, string>>;
}

/** The categories with their pages, each with a cell per action. Leaves out pages that don't match the search. */
export function buildMatrix(catalogue: { key: string; category: string }[], search: string, t: VerticalT) {
  const rows = new Map<string, MatrixRow>();
  for (const { key, category } of catalogue) {
    const { page, action } = splitKey(key);
    const row = rows.get(page) ?? {
      page,
      label: wordFor('page_labels', page, t),
      category,
      cells: {},
    };
    row.cells[action] = key;
    rows.set(page, row);
  }

  const holds = searcher(search);
  const found = [...rows.values()].filter(({ page, category, label }) => holds(page, category, label));
  return [...new Set([...CATEGORIES, ...found.map(row => row.category)])]
    .map(category => ({
      category,
      label: wordFor('categories', category, t),
      rows: found.filter(row => row.category === category),
    }))
    .filter(({ rows }) => rows.length > 0);
}

/** The names of the permissions, in the order of the checkboxes. */
export const namesOf = (catalogue: { key: string; category: string }[], t: VerticalT) =>
  buildMatrix(catalogue, '', t).flatMap(({ rows }) =>
    rows.flatMap(({ cells }) =>
      ACTIONS.flatMap(action => (cells[action] ? rightName(cells[action], t) : [])),
    ),
  );

/** Ticks all of `keys`, or unticks them if all are ticked. */
export function toggled(ticked: ReadonlySet<string>, keys: string[]) {
  return new Set(
    keys.every(key => ticked.has(key))
      ? [...ticked].filter(key => !keys.includes(key))
      : [...ticked, ...keys],
  );
}
