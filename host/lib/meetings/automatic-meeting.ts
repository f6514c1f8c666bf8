import { and, eq } from 'drizzle-orm';
import { type Database, schema } from '../../../db/client.ts';
import type { Group } from '../../../db/schema/index.ts';
import { ensureIntegrationKey } from '../control/credential.ts';
import { recordLinkChange } from '../groups/meeting-link.ts';
import type { Reason } from '../reasons.ts';
import { type Connection, changeConnection, describeFailure, findConnection } from './connection.ts';
import type { ProviderError } from './provider.ts';
import { createRecurringMeeting } from './zoom.ts';

const { groups } = schema;

/** Creates a Zoom meeting for a new group that needs one. Never throws: returns why there is none. */
export async function createMeetingIfDue(
  db: Database,
  group: Group,
  userId: string,
): Promise<Reason | undefined> {
  const { tenantId, deliveryMode, meetingProvider, meetingUrl, meetingId } = group;
  if (deliveryMode === 'offline' || meetingProvider !== 'zoom' || meetingUrl || meetingId) return;
  let connection: Connection | undefined;
  try {
    connection = await findConnection(db, { tenantId, provider: meetingProvider });
    if (connection?.status !== 'active') return 'zoom_not_connected';
    if (!(await ensureIntegrationKey())) {
      console.warn('[groups] Zoom auto-create skipped — integration key unavailable');
      return 'integration_key_unavailable';
    }
    const meeting = await createRecurringMeeting(db, connection, {
      topic: group.name,
      password: group.meetingPassword,
    });
    const access = {
      meetingId: meeting.id,
      meetingUrl: meeting.joinUrl,
      meetingPassword: meeting.password ?? group.meetingPassword,
    };
    const ownRow = and(eq(groups.id, group.id), eq(groups.tenantId, tenantId));
    await db.update(groups).set(access).where(ownRow);
    await recordLinkChange(db, { ...group, ...access }, null, userId || 'system:zoom-auto-create').catch(
      error => console.error('[groups:create] auto-create meeting audit log failed:', error.message),
    );
  } catch (error) {
    const lastError = describeFailure(error);
    console.error('[groups:create] auto-create meeting failed:', lastError);
    if (connection) await changeConnection(db, connection, { lastError }).catch(() => {});
    return reasonOf(error);
  }
}

function reasonOf(error: unknown): Reason {
  const { name, code, status, reason } = error as ProviderError;
  if (reason) return reason;
  if (name === 'NetworkError') return 'zoom_silent';
  const isLoginRefused = code === 'ZOOM_AUTH_FAILED' || code === 'ZOOM_NOT_CONNECTED' || status === 401;
  return isLoginRefused ? 'zoom_login_refused' : 'zoom_refused';
}
