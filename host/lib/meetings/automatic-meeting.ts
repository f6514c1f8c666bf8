import { and, eq } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { Group } from '../../../db/schema/index.ts';
import { ensureIntegrationKey } from '../control/credential.ts';
import { recordLinkChange } from '../groups/meeting-link.ts';
import { changeConnection, describeFailure, findConnection } from './connection.ts';
import { createRecurringMeeting } from './zoom.ts';

const { groups } = schema;

/**
 * Gives a new Zoom group that has no meeting yet one of the centre's own account. Never fails: the group stays
 * without a link then, and the connection's card says why.
 */
export async function createMeetingIfDue(db: Database, group: Group, userId?: string) {
  const { id, tenantId, deliveryMode, meetingProvider, meetingUrl, meetingId } = group;
  if (deliveryMode === 'offline' || meetingProvider !== 'zoom' || meetingUrl || meetingId) return;
  const key = { tenantId, provider: meetingProvider };
  try {
    const connection = await findConnection(db, key);
    if (connection?.status !== 'active') return;
    if (!(await ensureIntegrationKey())) {
      console.warn('[groups] Zoom auto-create skipped — integration key unavailable');
      return;
    }
    const meeting = await createRecurringMeeting(db, connection, {
      topic: group.name,
      password: group.meetingPassword,
    });
    const link = {
      meetingId: meeting.id,
      meetingUrl: meeting.joinUrl,
      meetingPassword: meeting.password ?? group.meetingPassword,
    };
    await db
      .update(groups)
      .set(link)
      .where(and(eq(groups.id, id), eq(groups.tenantId, tenantId)));
    await recordLinkChange(db, { ...group, ...link }, null, userId || 'system:zoom-auto-create').catch(
      error => console.error('[groups:create] auto-create meeting audit log failed:', error.message),
    );
  } catch (error) {
    const lastError = describeFailure(error);
    console.error('[groups:create] auto-create meeting failed:', lastError);
    await changeConnection(db, key, { lastError }).catch(() => {});
  }
}
