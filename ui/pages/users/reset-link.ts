import type { UserRecord } from '../../../host/handlers/users.ts';
import { useLanguage } from '../../shell/contexts/language.tsx';
import { api } from '../../shell/data/api.ts';
import { SERVICE_AWAY } from '../../shell/data/errors.ts';
import { useAction } from '../../shell/data/operations.ts';
import { useConfirm } from '../../shell/kit/index.ts';

/** Asks first, then sends the user a link for setting a new password. */
export function useResetLink() {
  const { t } = useLanguage();
  const confirm = useConfirm();
  return useAction(
    async ({ id, email }: UserRecord) => {
      const question = { title: t('users.toast.reset_confirm', { email }), confirmText: t('common.send') };
      return (await confirm(question)) && api.users.sendResetLink(id);
    },
    {
      done: (_, { email }) => ({ key: 'users.toast.reset_sent', params: { email } }),
      failed: 'users.toast.reset_failed',
      codes: SERVICE_AWAY,
    },
  );
}
