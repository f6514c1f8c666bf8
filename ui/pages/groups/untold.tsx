import type { ComponentProps } from 'react';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useConfirm } from '../../shell/kit/index.ts';
import { PhoneNumbers } from '../schedule/index.ts';

type Families = ComponentProps<typeof PhoneNumbers>['families'];

/** Shows a dialog with the families that couldn't be told something, if there are any. */
export function useNameUntold() {
  const t = useVerticalT();
  const confirm = useConfirm();
  return (what: string, families: Families = []) => {
    if (!families.length) return;
    const body = (
      <>
        {what}
        <PhoneNumbers families={families} />
      </>
    );
    confirm({ isMessage: true, title: t('common.call_them'), body });
  };
}
