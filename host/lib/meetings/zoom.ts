import type { Database } from '../../../db/client.ts';
import { addressSetting } from '../../settings.ts';
import { type Connection, withAccessToken } from './connection.ts';
import { askProvider, type Credentials, ProviderError, postWithToken } from './provider.ts';

const RECURRING_MEETING = 8;
const TOPIC_LENGTH = 200;

class ZoomApiError extends ProviderError<'ZOOM_AUTH_FAILED' | 'ZOOM_NOT_CONNECTED' | 'ZOOM_CREATE_FAILED'> {}

/** Checks the credentials by requesting an access token. */
export async function probeCredentials({ accountId, clientId, clientSecret }: Credentials) {
  const query = `grant_type=account_credentials&account_id=${encodeURIComponent(accountId)}`;
  const login = Buffer.from(`${clientId}:${clientSecret}`).toString('base64');
  const reply = await askProvider<{ access_token: string }>(
    `${addressSetting('ZOOM_OAUTH_URL')}/oauth/token?${query}`,
    {
      method: 'POST',
      headers: { Authorization: `Basic ${login}` },
      secrets: [login, clientSecret],
      refusal: (reason, status) =>
        new ZoomApiError('ZOOM_AUTH_FAILED', `Zoom rejected the credentials ${reason}`, status),
    },
  );
  if (!reply.access_token) throw new ZoomApiError('ZOOM_AUTH_FAILED', 'Zoom returned no access_token');
  return reply.access_token;
}

const TOKEN_SOURCE = {
  request: probeCredentials,
  notConnected: () => new ZoomApiError('ZOOM_NOT_CONNECTED', 'Zoom integration is missing credentials'),
};

export async function createRecurringMeeting(
  db: Database,
  connection: Connection,
  { topic, password }: { topic: string; password: string | null },
) {
  const url = `${addressSetting('ZOOM_API_URL')}/users/me/meetings`;
  const wanted = {
    topic: topic.slice(0, TOPIC_LENGTH),
    type: RECURRING_MEETING,
    settings: { join_before_host: false, waiting_room: true, registrants_email_notification: false },
    password: password || undefined,
  };
  const meeting = await withAccessToken(db, connection, TOKEN_SOURCE, token =>
    askProvider<{ id: number; join_url: string; password: string }>(url, {
      ...postWithToken(token, wanted),
      refusal: (reason, status) =>
        new ZoomApiError('ZOOM_CREATE_FAILED', `Zoom create-meeting failed ${reason}`, status),
    }),
  );
  if (!meeting.id || !meeting.join_url) {
    throw new ZoomApiError('ZOOM_CREATE_FAILED', 'Zoom create-meeting returned no id/join_url');
  }
  return { id: String(meeting.id), joinUrl: meeting.join_url, password: meeting.password || null };
}
