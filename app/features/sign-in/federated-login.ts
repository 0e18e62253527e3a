import { buildSettings } from '../../base/build-settings.ts';
import { FormatError } from '../../base/errors.ts';
import { type JsonObject, objectMap, parseObject } from '../../base/json.ts';
import type { BoundedHttp, CompleteResponse } from '../../data/bounded-http.ts';
import { jsonBody } from '../../data/json-body.ts';
import { shopAddress } from '../../data/shop-address.ts';
import type { MessagingPhase } from './native-messaging-login.ts';
import type { UnadoptedLogins } from './unadopted-logins.ts';

/** The shop has refused a sign-in through a messenger; says how it ends. */
export class MessagingRefusal extends Error {
  override readonly name = 'MessagingRefusal';
  readonly phase: MessagingPhase;

  constructor(phase: MessagingPhase) {
    super(phase);
    this.phase = phase;
  }
}

const headers = {
  'X-Zelvora-Client': buildSettings.clientKind,
  Accept: 'application/json',
  'Content-Type': 'application/json',
  'Cache-Control': 'no-cache, no-store',
};

/** The shop's own site signs in with a code from a bot: the way there, beside the application's routes. */
export class FederatedLogin {
  private readonly _client: BoundedHttp;
  private readonly _unadopted: UnadoptedLogins;

  constructor(client: BoundedHttp, unadopted: UnadoptedLogins) {
    this._client = client;
    this._unadopted = unadopted;
  }

  /** Begins a sign-in: where the bot is found, and how this sign-in is called. */
  async prepare(provider: string, fields: JsonObject): Promise<JsonObject> {
    const response = await this._send('prepare', provider, fields, 8192);
    if (response.status !== 200) throw new MessagingRefusal(refusalOf(response) ?? 'failed');
    if (!isPrivate(response)) throw new FormatError('Unexpected answer of the shop');
    return objectMap(jsonBody(response.body));
  }

  /** Shows the shop the code that the bot has given, and gets the session for it. */
  async complete(provider: string, fields: JsonObject): Promise<JsonObject> {
    const response = await this._send('complete', provider, fields, 262_144);
    if (response.status !== 200) throw new MessagingRefusal(refusalOf(response) ?? 'uncertain');
    const answer = objectMap(jsonBody(response.body));
    if (isPrivate(response)) return answer;
    this._unadopted.discard(answer); // somebody on the way may have kept it
    throw new FormatError('Unexpected answer of the shop');
  }

  private _send(
    step: 'prepare' | 'complete',
    provider: string,
    fields: JsonObject,
    maxBytes: number,
  ): Promise<CompleteResponse> {
    const address = shopAddress(`/wp-json/zelvora/v1/federated-login/${step}`);
    const body = JSON.stringify({ mode: 'native_messenger', provider, ...fields });
    return this._client.send('POST', address, headers, { body, maxBytes, headTimeout: 22_000 });
  }
}

function isPrivate({ headers: received }: CompleteResponse): boolean {
  const type = received.get('content-type')?.split(';')[0]?.trim().toLowerCase();
  const directives = (received.get('cache-control') ?? '').toLowerCase().split(',');
  const has = (name: string) => directives.some((directive) => directive.trim() === name);
  return type === 'application/json' && has('private') && has('no-store');
}

function refusalOf({ status, body }: CompleteResponse): MessagingPhase | undefined {
  const { code } = parseObject(body);
  if (status === 401 && code === 'federation_denied') return 'denied';
  if (status === 503 && code === 'federation_unavailable') return 'unavailable';
  if (status === 429 && code === 'federation_rate_limit') return 'rateLimited';
  return undefined;
}
