import { isTextKey } from '../../../common/texts.ts';
import type { VerticalT } from '../contexts/language.tsx';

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
export type Action = (typeof ACTIONS)[number];

/** The page and the action of a permission key. */
export function splitKey(key: string): { page: string; action: Action } {
  const name = key.replace(/^page\./, '');
  const dot = name.lastIndexOf('.');
  if (dot < 0) return { page: name, action: 'manage' };
  const action = ACTIONS.find(known => known === name.slice(dot + 1)) ?? 'manage';
  return { page: name.slice(0, dot), action };
}

/** Makes words from the name if there is no text, since newer programs may add to the shared permissions. */
export function wordFor(kind: 'page_labels' | 'categories', name: string, t: VerticalT) {
  const key = `permissions.${kind}.${name}`;
  return isTextKey(key) ? t(key) : name.replaceAll('_', ' ').replace(/\b\w/g, letter => letter.toUpperCase());
}

/** "Students: Delete", as on the Permissions page. */
export function rightName(key: string, t: VerticalT) {
  const { page, action } = splitKey(key);
  return `${wordFor('page_labels', page, t)}: ${t(`permissions.table.${action}`)}`;
}
