import { searcher } from '../../../common/search.ts';
import { isTextKey } from '../../../common/texts.ts';
import type { VerticalT } from '../../shell/contexts/language.tsx';

export const ACTIONS = [
  'view',
  'create',
  'edit',
  'delete',
  'approve',
  'reject',
  'manage',
  'publish',
  'grade',
  'assign',
  'sell',
  'settle',
] as const;
type Action = (typeof ACTIONS)[number];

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
  /** The permission key behind each box. */
  cells: Partial<Record<Action, string>>;
}

/** The catalogue as pages by actions, in categories; only the pages that the search leaves. */
export function buildMatrix(catalogue: { key: string; category: string }[], search: string, t: VerticalT) {
  const rows = new Map<string, MatrixRow>();
  for (const { key, category } of catalogue) {
    const { page, action } = splitKey(key);
    const row = rows.get(page) ?? {
      page,
      label: textOr(`page_labels.${page}`, page, t),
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
      label: textOr(`categories.${category}`, category, t),
      rows: found.filter(row => row.category === category),
    }))
    .filter(({ rows }) => rows.length > 0);
}

/** "Students: Delete", as the boxes are called. */
export const namesOf = (catalogue: { key: string; category: string }[], t: VerticalT) =>
  buildMatrix(catalogue, '', t).flatMap(({ rows }) =>
    rows.flatMap(({ label, cells }) =>
      ACTIONS.filter(action => cells[action]).map(action => `${label}: ${t(`permissions.table.${action}`)}`),
    ),
  );

function splitKey(key: string): { page: string; action: Action } {
  const name = key.replace(/^page\./, '');
  const dot = name.lastIndexOf('.');
  if (dot < 0) return { page: name, action: 'manage' };
  const action = ACTIONS.find(known => known === name.slice(dot + 1)) ?? 'manage';
  return { page: name.slice(0, dot), action };
}

/** The catalogue is shared: a newer program may have added what we have no words for. */
function textOr(path: string, name: string, t: VerticalT) {
  const key = `permissions.${path}`;
  return isTextKey(key) ? t(key) : name.replaceAll('_', ' ').replace(/\b\w/g, letter => letter.toUpperCase());
}

/** Ticks all of `keys`, or unticks them when every one is ticked already. */
export function toggled(ticked: ReadonlySet<string>, keys: string[]) {
  return new Set(
    keys.every(key => ticked.has(key))
      ? [...ticked].filter(key => !keys.includes(key))
      : [...ticked, ...keys],
  );
}
