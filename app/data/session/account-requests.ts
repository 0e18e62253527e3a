import { FormatError } from '../../base/errors.ts';
import { isLost } from '../../base/is-lost.ts';
import { intValue, type JsonObject, type JsonValue, objectMap, textForm } from '../../base/json.ts';
import { retryOnce } from '../../base/retry-once.ts';
import { SingleFlight } from '../../base/single-flight.ts';
import type { BoundedHttp, CompleteResponse } from '../bounded-http.ts';
import { jsonBody, textBody } from '../json-body.ts';
import { isPassing } from '../shop-failures.ts';
import type { StoreApiRoutes } from '../store-api-routes.ts';
import { decodeAccountEventFrame } from './account-event-frame.ts';
import {
  AuthFailure,
  formerSession,
  publicBrowsingMessage,
  publicBrowsingOnly,
  unreadableAnswer,
} from './auth-failure.ts';
import type { AuthSession } from './auth-session.ts';
import type { CheckTicket, NativeAccountAccess } from './native-account-access.ts';
import { nativeOtpAuditReference } from './otp-digests.ts';

export interface RequestOptions {
  /** Sends the session's token, and asks for a signed-in ordinary account; true when not given. */
  readonly authenticated?: boolean;
  readonly body?: JsonValue;
  /** Sent as they are, in the place of `body`. */
  readonly bodyBytes?: Uint8Array;
  /** May replace the standard headers, but never the session's token. */
  readonly extraHeaders?: Readonly<Record<string, string>>;
  /** Awaited as soon as status and headers are there; gets the shop's own reference of a sign-in step. */
  readonly onOtpResponse?: (status: number, reference: string | undefined) => Promise<void>;
  readonly onResponse?: (status: number, headers: ReadonlyMap<string, string>) => void;
  /** Whether a 401 leads to one reading of the profile and, for a read, to one more try; true when not given. */
  readonly recoverSession?: boolean;
  /** Ends a read that is no longer wanted. Writes run to their end, so that their outcome is known. */
  readonly signal?: AbortSignal;
}

interface AccountRequestsOptions {
  readonly baseUrl: string;
  readonly client: BoundedHttp;
  readonly apiRoutes: StoreApiRoutes | undefined;
  readonly session: AuthSession;
  readonly access: NativeAccountAccess;
}

const profilePath = '/account/profile';
const auditHeader = 'x-zelvora-auth-request';
const incident = /^[A-Za-z0-9_-]{16,64}$/;

/**
 * HTTP client for all requests about the account. It adds the session's token, repeats a lost read once, and drops an
 * answer when the session has changed meanwhile.
 */
export class AccountRequests {
  private readonly _baseUrl: string;
  private readonly _client: BoundedHttp;
  private readonly _apiRoutes: StoreApiRoutes | undefined;
  private readonly _session: AuthSession;
  private readonly _access: NativeAccountAccess;
  /** A circuit breaker: after a read was lost twice, reads are not repeated until the shop has answered something. */
  private _isCutOff = false;
  /**
   * Requests that are refused together share one reading of the profile: a second would make the first stale. A new
   * session has one of its own.
   */
  private _profile = { isCurrent: () => false, reading: new SingleFlight<JsonObject | undefined>() };

  constructor(options: AccountRequestsOptions) {
    this._baseUrl = options.baseUrl;
    this._client = options.client;
    this._apiRoutes = options.apiRoutes;
    this._session = options.session;
    this._access = options.access;
  }

  async request(method: string, path: string, options: RequestOptions = {}): Promise<JsonObject> {
    const { authenticated = true } = options;
    this._admit(method, path, authenticated);
    const isReading = authenticated && method === 'GET' && path === profilePath;
    const ticket = isReading ? this._access.begin() : undefined;
    try {
      return await this._exchange(method, path, options, ticket);
    } catch (error) {
      if (ticket && isPassing(error)) this._access.miss(ticket);
      throw error;
    }
  }

  private async _exchange(
    method: string,
    path: string,
    options: RequestOptions,
    ticket: CheckTicket | undefined,
  ): Promise<JsonObject> {
    const { authenticated = true, extraHeaders = {}, recoverSession = true } = options;
    const isCurrent = this._session.watch();
    const { accessToken = '' } = this._session;
    const headers = mergeHeaders(
      { Accept: 'application/json', 'Content-Type': 'application/json' },
      ticket && { 'Cache-Control': 'no-cache, no-store' },
      extraHeaders,
      authenticated && { Authorization: `Bearer ${accessToken}` },
    );
    const asksForEvents = extraHeaders.Accept === 'text/event-stream';
    const send = () =>
      this._client.send(method, this._address(path), headers, {
        body: options.bodyBytes ?? (options.body === undefined ? undefined : JSON.stringify(options.body)),
        maxBytes: 2_097_152,
        headTimeout: 22_000,
        signal: options.signal,
        onHead: async (head) => {
          options.onResponse?.(head.status, head.headers);
          await options.onOtpResponse?.(head.status, nativeOtpAuditReference(head.headers.get(auditHeader)));
        },
      });
    // The event stream reconnects by itself.
    const isRepeatedRead = isRead(method) && !asksForEvents && !this._isCutOff;
    const asked = isRepeatedRead ? retryOnce(send, () => !authenticated || isCurrent()) : send();
    const response = await asked.catch((error: unknown) => {
      this._isCutOff ||= isRepeatedRead && isLost(error);
      throw error;
    });
    this._isCutOff = false;
    // Before any look at the status: a late refusal of an old session must not end the new one.
    if (authenticated && !isCurrent()) throw formerSession();

    const { status } = response;
    const refusedRegistration = method === 'POST' && path === '/auth/register' && status === 403;
    const answer = readAnswer(response, asksForEvents, refusedRegistration);
    if (ticket) {
      await this._access.observe(ticket, status, response.headers, answer);
      if (!isCurrent()) throw formerSession();
      if (!this._access.isCurrent(ticket)) {
        throw new AuthFailure(409, 'بررسی تازه‌تری برای حساب انجام شده است.');
      }
    }
    if (status >= 200 && status <= 299) return answer;
    if (authenticated && status === 401) {
      if (path === profilePath) {
        // The shopper is signed out even when the record can't be deleted; the next start meets the same 401.
        await this._session.clear().catch(() => undefined);
      } else if (recoverSession && (await this._isStillAccount(isCurrent)) && isRead(method)) {
        return this.request(method, path, { extraHeaders, recoverSession: false, signal: options.signal });
      }
    }
    throw refusedRegistration ? registrationRefusal(response, answer) : refusal(status, answer);
  }

  private _admit(method: string, path: string, authenticated: boolean): void {
    if (!this._session.privateContextAllowed) throw publicBrowsingOnly();
    if (authenticated && this._session.kind === 'mini-app') {
      throw new AuthFailure(403, publicBrowsingMessage, { code: 'miniapp_readback_required' });
    }
    if (!/^\/(?!\/)/.test(path) || path.includes('..') || path.includes('#')) {
      throw new AuthFailure(400, 'مسیر درخواست معتبر نیست.');
    }
    if (!authenticated) return;
    if (!this._session.hasAccount) throw new AuthFailure(401, 'لطفاً وارد حساب شوید.');
    if (method !== 'GET' && path !== '/auth/logout' && this._session.mergeNeedsRecovery) {
      throw new AuthFailure(409, 'ابتدا نتیجه یکپارچه‌سازی حساب را بازیابی کنید.', {
        code: 'account_merge_pending',
      });
    }
  }

  private _address(path: string): string {
    return `${this._baseUrl}${this._apiRoutes?.prefix ?? '/app-api'}${path}`;
  }

  /** After a 401: asks the shop whether the session still lives, and for the same account. */
  private async _isStillAccount(isCurrent: () => boolean): Promise<boolean> {
    if (!this._profile.isCurrent()) this._profile = { isCurrent, reading: new SingleFlight() };
    const answer = await this._profile.reading.run(() =>
      this.request('GET', profilePath, { recoverSession: false }).catch(() => undefined),
    );
    return answer !== undefined && isCurrent() && profileId(answer.profile) === this._session.accountId;
  }
}

/** Later headers replace earlier ones of the same name, however they are written. */
function mergeHeaders(
  ...sets: readonly (Readonly<Record<string, string>> | false | undefined)[]
): Record<string, string> {
  const merged = new Map<string, readonly [string, string]>();
  for (const set of sets) {
    for (const [name, value] of Object.entries(set || {})) merged.set(name.toLowerCase(), [name, value]);
  }
  return Object.fromEntries(merged.values());
}

function readAnswer(response: CompleteResponse, asksForEvents: boolean, mayBeBroken: boolean): JsonObject {
  try {
    if (!asksForEvents || response.status !== 200) return objectMap(jsonBody(response.body));
    if (response.headers.get('content-type')?.split(';')[0]?.trim() !== 'text/event-stream') {
      throw new FormatError('Expected account stream');
    }
    return decodeAccountEventFrame(textBody(response.body));
  } catch {
    if (mayBeBroken) return {};
    throw unreadableAnswer();
  }
}

function refusal(status: number, answer: JsonObject): AuthFailure {
  // What is no sentence, such as a list of faults, says nothing to the shopper.
  const sentence = typeof answer.message === 'object' ? '' : textForm(answer.message);
  const message = sentence || 'درخواست انجام نشد. دوباره تلاش کنید.';
  return new AuthFailure(status, message, answer);
}

/** The shop's incident number goes to the shopper, who can name it to the support. */
function registrationRefusal({ status, headers }: CompleteResponse, answer: JsonObject): AuthFailure {
  const message = 'ثبت‌نام کامل نشد. دوباره نتیجه ثبت‌نام را بررسی کنید.';
  const id = [answer.incident_id, headers.get('x-zelvora-auth-incident')].find(
    (candidate) => typeof candidate === 'string' && incident.test(candidate),
  );
  if (typeof id !== 'string') return new AuthFailure(status, message, answer);
  return new AuthFailure(status, `${message} شناسه پیگیری: ${id}`, { ...answer, incident_id: id });
}

function profileId(profile: unknown): number {
  return intValue(objectMap(profile).id);
}

function isRead(method: string): boolean {
  return method === 'GET' || method === 'HEAD';
}
