import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useLanguage } from '../contexts/language.tsx';
import { Dialog, DialogContent, DialogTitle } from '../kit/index.ts';
import { GlobalSearch } from './GlobalSearch.tsx';

/**
 * The search, and Ctrl+K or Cmd+K that begins a new one wherever the user is. Over a dialog it opens in one of its
 * own, so that a phone can be looked up in the middle of a form. Only a question must be answered first.
 */
export function HeaderSearch() {
  const { t } = useLanguage();
  const field = useRef<HTMLInputElement>(null);
  const [isOverDialog, setIsOverDialog] = useState(false);

  const begin = useEffectEvent(() => {
    if (document.querySelector('[role=alertdialog]')) return;
    if (document.querySelector('.scrim')) return setIsOverDialog(true);
    field.current?.blur(); // or a list that was closed would stay so
    field.current?.focus();
    field.current?.select();
  });
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const isK = event.key.toLowerCase() === 'k' || event.code === 'KeyK'; // the keyboard may write Arabic
      if (!isK || !(event.ctrlKey || event.metaKey)) return;
      event.preventDefault();
      begin();
    };
    // Before a form that is being saved drops the key.
    window.addEventListener('keydown', onKeyDown, true);
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, []);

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
