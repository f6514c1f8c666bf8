import { expect, test } from 'vitest';
import { isTextKey, translate } from '../../../common/texts.ts';
import { PERMISSION_CATALOG } from '../../../db/permission-catalog.ts';
import { buildMatrix } from './matrix.ts';

const catalogue = [
  { key: 'bus_routes.drive', category: 'transport' },
  { key: 'page.access_control.manage', category: 'system' },
  { key: 'teachers.view', category: 'academic' },
  { key: 'teachers.edit', category: 'academic' },
  { key: 'audit', category: 'system' },
];
const build = (search: string) => buildMatrix(catalogue, search, key => translate('ar', key));

test('keys become pages by actions, also those that a newer program has added', () => {
  expect(build('').map(({ label, rows }) => [label, ...rows.map(row => [row.label, row.cells])])).toEqual([
    ['الأكاديمي', ['المدرسين', { view: 'teachers.view', edit: 'teachers.edit' }]],
    ['النظام', ['الصلاحيات', { manage: 'page.access_control.manage' }], ['Audit', { manage: 'audit' }]],
    ['Transport', ['Bus Routes', { manage: 'bus_routes.drive' }]],
  ]);
});

test('the pages and categories of our own catalogue have their words', () => {
  const texts = buildMatrix(PERMISSION_CATALOG, '', key => translate('ar', key)).flatMap(
    ({ category, rows }) => [`categories.${category}`, ...rows.map(({ page }) => `page_labels.${page}`)],
  );
  expect(texts.filter(text => !isTextKey(`permissions.${text}`))).toEqual([]);
});

test.each([
  [' TEACH ', ['teachers']],
  ['system', ['access_control', 'audit']],
  ['الصّلاحيات', ['access_control']],
  ['صلاحيات', ['access_control']],
])('the search looks in key, category and label: %s', (search, pages) => {
  expect(build(search).flatMap(({ rows }) => rows.map(({ page }) => page))).toEqual(pages);
});
