import { normalizeEmail } from '../../../common/email.ts';
import type { Teacher } from '../../../db/schema/index.ts';
import type { DashboardAccess } from '../../../host/lib/identity/teacher-access.ts';
import { useVerticalT } from '../../shell/contexts/language.tsx';
import { useAuthz } from '../../shell/contexts/session.tsx';
import { api } from '../../shell/data/api.ts';
import type { Message } from '../../shell/data/errors.ts';
import { useAction } from '../../shell/data/operations.ts';
import { listNames } from '../../shell/display/format.ts';
import { useConfirm } from '../../shell/kit/index.ts';
import { canManageRole, useResetLink } from '../users/index.ts';

/** The teachers' language, whichever the desk works in. */
export const INVITATION_LOCALE = 'ar';

export function invitationMessage(access: DashboardAccess): Message {
  switch (access.status) {
    case 'invited':
      return { key: 'teachers.toast.dashboard_invite_sent', params: { email: access.email } };
    case 'already_existed':
      return access.elsewhere
        ? { key: 'teachers.toast.dashboard_invite_elsewhere', tone: 'warning', lasting: true }
        : { key: 'teachers.toast.dashboard_invite_existed', tone: 'info' };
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

/** Whoever saves a new teacher asked for no invitation: he is told what was done, or what is left for him to do. */
export const leavesNews = (access: DashboardAccess) =>
  access.status === 'already_existed' ? Boolean(access.elsewhere) : access.status !== 'no_email';

/**
 * Invites one teacher. Whoever has an account already is not written to, though the mail of his first invitation may
 * have been lost: he is offered the link with which he sets his password.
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
      if (account) await sendResetLink(account);
    },
  });
}

/** Invites every active teacher who has no account yet. It can take minutes, so the page stays usable meanwhile. */
export function useInviteAll() {
  const t = useVerticalT();
  const confirm = useConfirm();
  const send = useAction(() => api.teachers.backfillDashboardAccess(INVITATION_LOCALE, true), {
    done({ invited, failed, alreadyExisted: existed, noEmail, results }) {
      const elsewhere = results.filter(result => result.elsewhere).map(result => result.teacherName);
      const params = { invited, failed, existed, noEmail, names: listNames(elsewhere) };
      if (elsewhere.length)
        return { key: 'teachers.backfill.toast_elsewhere', params, tone: 'warning', lasting: true };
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
