import { normalizeEmail } from '../../../common/email.ts';
import type { Teacher } from '../../../db/schema/index.ts';
import type { DashboardAccess } from '../../../host/lib/identity/teacher-access.ts';
import { useLanguage, type VerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import { type Message, toastMessage, toNotice } from '../../shell/data/errors.ts';
import { useAction } from '../../shell/data/operations.ts';
import { listNames } from '../../shell/display/format.ts';
import { useConfirm } from '../../shell/kit/index.ts';
import { canManageRole, useResetLink } from '../users/index.ts';

/** Invitations are in Arabic, whatever the language of the screens. */
export const INVITATION_LOCALE = 'ar';

function invitationMessage(access: DashboardAccess): Message {
  switch (access.status) {
    case 'invited':
      return { key: 'teachers.toast.dashboard_invite_sent', params: { email: access.email } };
    case 'already_existed':
      if (access.elsewhere) return { key: 'teachers.toast.dashboard_invite_elsewhere', tone: 'warning' };
      if (access.disabled) return { key: 'teachers.toast.dashboard_invite_disabled', tone: 'warning' };
      return { key: 'teachers.toast.dashboard_invite_existed', tone: 'info' };
    case 'no_email':
      return { key: 'teachers.toast.invite_no_email', tone: 'error' };
    case 'created_email_failed':
      return { key: 'teachers.toast.dashboard_invite_email_failed', tone: 'warning' };
    case 'failed':
      return access.reason === 'invalid_email'
        ? { key: 'teachers.toast.invite_invalid_email', tone: 'warning' }
        : { key: 'teachers.toast.dashboard_invite_failed', tone: 'warning' };
  }
}

/** Shows what became of a new teacher's account, if there is anything to say. */
export function tellAccess(access: DashboardAccess | undefined, t: VerticalT) {
  if (!access || access.status === 'no_email') return;
  if (access.status === 'already_existed' && !access.elsewhere && !access.disabled) return;
  const { text, tone = 'success' } = toNotice(invitationMessage(access), t);
  toastMessage(text, tone);
}

/**
 * A teacher who already has an account gets no second invitation. In case the first was lost, this offers to send a
 * link for setting the password.
 */
export function useInvite({ id, email }: Pick<Teacher, 'id' | 'email'>) {
  const caller = useAuthz().role;
  const sendResetLink = useResetLink();
  return useAction(() => api.teachers.sendDashboardInvite(id, INVITATION_LOCALE), {
    done: invitationMessage,
    failed: 'teachers.toast.dashboard_invite_failed',
    async after({ status }) {
      if (!canManageRole(caller, 'teacher') || !['already_existed', 'created_email_failed'].includes(status))
        return;
      const users = await api.users.list();
      const account = users.find(user => user.role === 'teacher' && user.email === normalizeEmail(email));
      if (account?.isActive) await sendResetLink(account);
    },
  });
}

/** Invites all active teachers without an account. This can take minutes, and the page stays usable. */
export function useInviteAll() {
  const { t } = useLanguage();
  const confirm = useConfirm();
  const send = useAction(() => api.teachers.backfillDashboardAccess(INVITATION_LOCALE, true), {
    done({ invited, failed, alreadyExisted: existed, noEmail, results }) {
      const blocked = results.filter(result => result.isBlocked).map(result => result.teacherName);
      const params = { invited, failed, existed, noEmail, names: listNames(blocked) };
      if (blocked.length) return { key: 'teachers.backfill.toast_blocked', params, tone: 'warning' };
      if (failed) return { key: 'teachers.backfill.toast_partial', params, tone: 'warning' };
      if (invited) return { key: 'teachers.backfill.toast_success', params };
      return { key: 'teachers.backfill.toast_nothing_to_do', params, tone: 'info' };
    },
    failed: 'teachers.backfill.toast_error',
  });

  async function ask() {
    const sure = await confirm({
      title: t('teachers.backfill.confirm_title'),
      body: t('teachers.backfill.confirm_body'),
      confirmText: t('teachers.backfill.confirm_action'),
    });
    if (sure) await send();
  }
  return { ask, busy: send.busy };
}
