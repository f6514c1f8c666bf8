/*
 * Runs two local HTTP servers that imitate the sign-in and API calls of Zoom and Microsoft Graph.
 * Each request is first offered to an answer a test may have set, and only without one goes on to
 * the service's own routes. Signing in issues a token that carries its account, and the API calls
 * read the account back from that token, so no list of tokens is kept. Accepted meetings and
 * subscriptions are collected in memory and handed to the caller together with the settings that
 * point the host here.
 */
import { randomInt, randomUUID } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { json, text } from 'node:stream/consumers';
import type { StandInOptions } from './index.ts';
import { type Reply, serveJson } from './listen.ts';

/* Zoom and Microsoft accept every account, but refuse calls that don't follow their documentation. */

/** The only client secret that both refuse. */
export const WRONG_SECRET = 'wrong';
/** An account that can sign in, but may create neither meetings nor subscriptions. */
export const WITHOUT_CONSENT = 'no-consent';

/**
 * 4230 minutes are 70.5 hours, counted from the moment the request is handled.
 */
const MAX_SUBSCRIPTION_MS = 4230 * 60_000;

const refuse = (status: number, message: string): Reply => ({ status, body: { message } });

/** The token contains the account, so that it still works after a restart of `npm start`. */
function issueToken(account: string | null | undefined, clientId?: string, secret?: string): Reply {
  // Missing values are refused before the secret is compared, so an incomplete login gets 400 and
  // only a complete one with the wrong secret gets 401.
  if (!account || !clientId || !secret) return refuse(400, 'invalid_request');
  if (secret === WRONG_SECRET) return refuse(401, `invalid_client: ${secret}`);
  // A UUID of 36 characters, a dot, and the account in base64url. The account `no-consent` ends
  // the token with `.bm8tY29uc2VudA`. `authorized` relies on exactly this form, so change both
  // together.
  const token = `${randomUUID()}.${Buffer.from(account).toString('base64url')}`;
  return { body: { access_token: token, token_type: 'bearer', expires_in: 3600 } };
}

/**
 * Runs `answer` only for a request with a well-formed bearer token, and passes it the account
 * decoded from that token. The account without consent stops here with 403, although `issueToken`
 * gave it a token like the others.
 */
async function authorized(
  request: IncomingMessage,
  answer: (account: string, token: string) => Promise<Reply>,
) {
  // The outer group is the whole token and the inner one the encoded account. Without a match both
  // are undefined, which leads to the 401.
  const [, token, encoded] = /^Bearer ([\w-]{36}\.([\w-]+))$/.exec(request.headers.authorization ?? '') ?? [];
  if (!token || !encoded) return refuse(401, 'Invalid access token');
  const account = Buffer.from(encoded, 'base64url').toString();
  return account === WITHOUT_CONSENT ? refuse(403, 'The app lacks a permission') : answer(account, token);
}

/**
 * Compares only the beginning, because a charset may follow the type.
 */
const isOfType = (request: IncomingMessage, type: string) =>
  request.headers['content-type']?.startsWith(type);
/**
 * Another content type gives an empty object, which the callers' checks then refuse. Malformed
 * JSON rejects, and `serveJson` turns that into a 400. The fields are optional because nothing has
 * been checked yet.
 */
const readJson = async <T>(request: IncomingMessage) =>
  (isOfType(request, 'application/json') ? await json(request) : {}) as Partial<T>;

/**
 * A fixed reply applies to all calls until it is taken back. A function gets the method and path,
 * such as `POST /oauth/token`, and can return undefined to leave that call to the service, or wait
 * before it returns.
 */
type Answerer = Reply | ((call: string) => Reply | undefined | Promise<Reply | undefined>);

/** Lets a test replace or delay the service's answers. */
function substitute() {
  let answerer: Answerer | null = null;
  return {
    ask: async (call: string) => (typeof answerer === 'function' ? answerer(call) : answerer),
    /** Null brings back the service's own answers. */
    answer(reply: Answerer | null) {
      answerer = reply;
    },
  };
}

interface MeetingRequest {
  topic: string;
  type: number;
  password: string;
  settings: Record<string, boolean>;
}

export async function startZoom({ print }: StandInOptions) {
  const meetings: (Partial<MeetingRequest> & { account: string; token: string })[] = [];
  const { ask, answer } = substitute();

  // The grant type and the account come from the query, the client's id and secret from the Basic
  // header as `id:secret`. Without that header the secret is undefined, and `issueToken` replies
  // with 400.
  function signIn(request: IncomingMessage, query: URLSearchParams) {
    if (query.get('grant_type') !== 'account_credentials') return refuse(400, 'unsupported_grant_type');
    const login = /^Basic (.+)$/.exec(request.headers.authorization ?? '')?.[1] ?? '';
    const [clientId, secret] = Buffer.from(login, 'base64').toString().split(':');
    return issueToken(query.get('account_id'), clientId, secret);
  }

  async function createMeeting(request: IncomingMessage, account: string, token: string): Promise<Reply> {
    const wanted = await readJson<MeetingRequest>(request);
    // The upper bound is exclusive, so a generated passcode has six digits, from 100000 to 999999.
    // It appears only in the reply, because `meetings` keeps the request as the client sent it.
    const { topic, type, password = String(randomInt(100_000, 1_000_000)) } = wanted;
    // A topic of 200 characters still passes, one of 201 doesn't.
    if (!topic || topic.length > 200 || !type) return refuse(400, 'Validation failed');
    if (!/^[\w@*-]{1,10}$/.test(password)) return refuse(400, 'Invalid passcode');
    meetings.push({ ...wanted, account, token });
    print?.(`Zoom meeting for ${topic}`);
    const id = randomInt(80_000_000_000, 90_000_000_000);
    return { status: 201, body: { id, topic, password, join_url: `https://zoom.example/j/${id}` } };
  }

  const { url, stop } = await serveJson(async request => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://zoom');
    const call = `${request.method} ${pathname}`;
    // Asked before the token is checked, so a test's answer also reaches calls that aren't signed
    // in, and no meeting is recorded for them.
    const reply = await ask(call);
    if (reply) return reply;
    if (call === 'POST /oauth/token') return signIn(request, searchParams);
    if (call !== 'POST /v2/users/me/meetings') return refuse(404, 'No such call');
    return authorized(request, (account, token) => createMeeting(request, account, token));
  });

  return { meetings, answer, settings: { ZOOM_OAUTH_URL: url, ZOOM_API_URL: `${url}/v2` }, stop };
}

type SubscriptionRequest = Record<
  'changeType' | 'notificationUrl' | 'resource' | 'expirationDateTime' | 'clientState',
  string
>;

export async function startMicrosoft({ print }: StandInOptions) {
  /** Keyed by id. */
  const subscriptions = new Map<string, Partial<SubscriptionRequest> & { account: string }>();
  const { ask, answer } = substitute();

  // Here the account is a segment of the path, still percent-encoded, and the rest comes from a
  // form. A body of another type counts as an empty form and fails at the grant type.
  async function signIn(request: IncomingMessage, account: string) {
    const form = isOfType(request, 'application/x-www-form-urlencoded') ? await text(request) : '';
    const { grant_type, scope, client_id, client_secret } = Object.fromEntries(new URLSearchParams(form));
    if (grant_type !== 'client_credentials') return refuse(400, 'unsupported_grant_type');
    if (scope !== 'https://graph.microsoft.com/.default') return refuse(400, 'invalid_scope');
    return issueToken(decodeURIComponent(account), client_id, client_secret);
  }

  async function subscribe(request: IncomingMessage, account: string): Promise<Reply> {
    const wanted = await readJson<SubscriptionRequest>(request);
    const { changeType, notificationUrl = '', resource, expirationDateTime = '' } = wanted;
    // A missing or unreadable expiry parses to NaN, for which the comparison is false, so it is
    // refused too. An expiry 70 hours ahead passes, one 71 hours ahead doesn't.
    const isValid =
      changeType &&
      URL.canParse(notificationUrl) &&
      resource === 'communications/callRecords' &&
      Date.parse(expirationDateTime) <= Date.now() + MAX_SUBSCRIPTION_MS;
    if (!isValid) return refuse(400, 'InvalidRequest');
    const id = randomUUID();
    subscriptions.set(id, { ...wanted, account });
    print?.(`Microsoft Graph would send call records to ${notificationUrl}`);
    return { status: 201, body: { ...wanted, id } };
  }

  async function unsubscribe(id: string, account: string): Promise<Reply> {
    // An unknown id and a subscription of another account get the same 404.
    if (subscriptions.get(id)?.account !== account) return refuse(404, 'ResourceNotFound');
    subscriptions.delete(id);
    return { status: 204 };
  }

  const { url, stop } = await serveJson(async request => {
    const call = `${request.method} ${request.url}`;
    const reply = await ask(call);
    if (reply) return reply;
    // `POST /abc/oauth2/v2.0/token` gives `abc`. At most one of the two patterns can match, since
    // they begin with different methods.
    const directory = /^POST \/([^/]+)\/oauth2\/v2\.0\/token$/.exec(call)?.[1];
    const deleted = /^DELETE \/v1\.0\/subscriptions\/([^/]+)$/.exec(call)?.[1];
    if (directory) return signIn(request, directory);
    if (deleted) return authorized(request, account => unsubscribe(deleted, account));
    if (call === 'POST /v1.0/subscriptions')
      return authorized(request, account => subscribe(request, account));
    return refuse(404, 'No such call');
  });

  return {
    subscriptions,
    answer,
    settings: { MICROSOFT_LOGIN_URL: url, MICROSOFT_GRAPH_URL: `${url}/v1.0` },
    stop,
  };
}
