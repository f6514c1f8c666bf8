import { useRef, useState } from 'react';
import { useLanguage } from '../contexts/language.tsx';
import { Dialog, DialogContent, DialogTitle } from '../kit/index.ts';
import { GlobalSearch } from './GlobalSearch.tsx';
import { useShortcut } from './shortcut.ts';

/**
 * The search, which also opens with Ctrl+K or Cmd+K. Over a dialog it opens in a dialog of its own, so that a phone
 * number can be looked up while a form is filled in. It doesn't open over a confirmation.
 */
export function HeaderSearch() {
  const { t } = useLanguage();
  const field = useRef<HTMLInputElement>(null);
  const [isOverDialog, setIsOverDialog] = useState(false);

  function begin() {
    if (document.querySelector('[role=alertdialog]')) return;
    if (document.querySelector('.scrim')) return setIsOverDialog(true);
    field.current?.blur(); // so that `focus` opens a list that was closed
    field.current?.focus();
    field.current?.select();
  }
  useShortcut('K', () => {
    begin();
    return true;
  });

  return (
    <>
      <GlobalSearch field={field} />
      {isOverDialog && (
        <Dialog open onOpenChange={setIsOverDialog}>
          <DialogContent className="search-dialog" hideClose allowEscapeClose allowOutsideClose>
            <DialogTitle className="sr-only">{t('common.search')}</DialogTitle>
            <GlobalSearch onChosen={() => setIsOverDialog(false)} />
          </DialogContent>
        </Dialog>
      )}
    </>
  );
}
