/**
 * For Ctrl+F, because the browser's own search only finds the rows that are shown. Leads to the search field of the open
 * dialog or, without one, to the page's last. False if there is none.
 */
export function leadToSearch() {
  const layer = [...document.querySelectorAll('.dialog, .option-list')].at(-1);
  const fields = (layer ?? document.querySelector('main:not([inert])'))?.querySelectorAll('input');
  const search = [...(fields ?? [])].findLast(field => field.type === 'search' && field.checkVisibility());
  search?.focus();
  search?.select();
  return Boolean(search);
}
