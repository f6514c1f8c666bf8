import { now } from '../../../common/clock.ts';
import { isPlaceholderEmail } from '../../../common/email.ts';
import { getDb } from '../../../db/client.ts';
import type { Student } from '../../../db/schema/index.ts';
import { readVertical } from '../identity/tenant.ts';
import { logMail, sendMail } from '../mail/send.ts';
import { loadCenterName } from '../notifications/audience.ts';
import { renderEmail } from '../notifications/email-templates.ts';

const EVENT = 'parent_email_changed';

function maskEmail(email: string | null) {
  if (!email) return '—';
  const [local = '', domain] = email.split('@');
  return domain ? `${local.slice(0, local.length > 2 ? 2 : 1)}***@${domain}` : email;
}

const formatNow = () =>
  now().toLocaleString('ar-EG-u-nu-latn', {
    year: 'numeric',
    month: 'long',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });

/** Tells the family at its old address, in case somebody else asked for the change. Never throws. */
export async function notifyOldEmailOfChange(student: Student, oldEmail: string | null) {
  if (!oldEmail || isPlaceholderEmail(oldEmail) || oldEmail === student.email) return;
  const { tenantId } = student;
  const entry = { tenantId, kind: EVENT, to: oldEmail, reference: { type: 'student', id: student.id } };
  try {
    const [centerName, vertical] = await Promise.all([
      loadCenterName(getDb(), tenantId),
      readVertical(tenantId),
    ]);
    const mail = renderEmail(
      {
        event: EVENT,
        studentName: student.fullName,
        newEmailMasked: maskEmail(student.email),
        centerName,
        changedAt: formatNow(),
        _vertical: vertical,
      },
      '',
      'ar',
    );
    await sendMail({ ...mail, tenantId, to: oldEmail });
    await logMail({ ...entry, subject: mail.subject, status: 'sent' });
  } catch (error) {
    console.error('[students:update] parent_email_changed notify failed:', (error as Error).message);
    await logMail({ ...entry, subject: 'Parent email changed (notification)', status: 'failed', error });
  }
}
