import { buildSettings } from '../base/build-settings.ts';
import { type Clock, systemClock } from '../base/clock.ts';
import { dropOldest } from '../base/drop-oldest.ts';
import { ArgumentError, FormatError, TimeoutError } from '../base/errors.ts';
import { parseExactJson } from '../base/exact-json.ts';
import { decodeUtf8, isJsonObject, type JsonObject } from '../base/json.ts';
import { Uri } from '../base/uri.ts';
import { utf8Length } from '../base/utf8.ts';
import type { HttpHead } from '../platform/platform.ts';
import type { BoundedHttp, CompleteResponse, Headers } from './bounded-http.ts';
import type { StoreApiRoutes } from './store-api-routes.ts';

/** From sending to the last byte. */
const timeBudget = 18_000;
const mostBytes = 32_768;
const mostWitnesses = 256;

/** An exchange with a strict service came to nothing; `code` says why. */
export class StrictFailure<Rejection = unknown> extends Error {
  readonly code: string;
  readonly status: number | undefined;
  /** In milliseconds: how long the shop asks to wait. */
  readonly retryAfter: number | undefined;
  /** The shop refuses for good what was sent. */
  readonly rejection: Rejection | undefined;

  constructor(
    code: string,
    status?: number,
    more: { retryAfter?: number | undefined; rejection?: Rejection } = {},
  ) {
    super(code);
    this.code = code;
    this.status = status;
    this.retryAfter = more.retryAfter;
    this.rejection = more.rejection;
  }

  override toString(): string {
    return `${this.name}(${this.code}, status: ${this.status ?? null})`;
  }
}

interface StrictServiceOptions<Failure> {
  /** For who configures it wrongly. */
  readonly name: string;
  /** What the codes of its failures begin with. */
  readonly code: string;
  readonly failure: new (code: string, status?: number) => Failure;
  readonly routes: StoreApiRoutes;
  readonly base: string;
  readonly http: BoundedHttp;
  readonly clock?: Clock;
}

interface StrictRequest {
  readonly method: string;
  /** Behind the prefix of the shop's routes. */
  readonly path: string;
  readonly headers: Headers;
  readonly body?: string | undefined;
}

/**
 * Client for a service of the shop where neither side trusts the other: each exchange ends in time and within its
 * bounds, with an object or a `Failure`. A shop that answers one thing in two ways is caught.
 */
export class StrictService<Failure extends StrictFailure> {
  private readonly _options: StrictServiceOptions<Failure>;
  private readonly _clock: Clock;
  private readonly _base: Uri;
  /** What the shop has answered to each thing that was sent, the oldest first. */
  private readonly _witnesses = new Map<string, string>();

  constructor(options: StrictServiceOptions<Failure>) {
    const base = Uri.parse(options.base);
    if (!base || !isShopBase(base)) throw new ArgumentError(`Invalid ${options.name} gateway configuration`);
    this._options = options;
    this._clock = options.clock ?? systemClock;
    this._base = base;
  }

  /** The object that a success holds; `refusal` tells what any other answer means. */
  async ask(
    { method, path, headers, body }: StrictRequest,
    refusal: (answer: CompleteResponse, json: JsonObject | undefined) => Failure,
  ): Promise<{ status: number; json: JsonObject }> {
    const { http, routes, failure: Failure } = this._options;
    const url = this._base.replace({ path: `${routes.prefix}${path}` }).toString();
    const abort = new AbortController();
    let isLate = false;
    const timer = this._clock.after(timeBudget, () => {
      isLate = true;
      abort.abort();
    });
    let status: number | undefined;
    try {
      const answer = await http.send(method, url, headers, {
        ...(body !== undefined && { body }),
        signal: abort.signal,
        maxBytes: mostBytes,
        onHead: (head) => {
          status = head.status;
          checkHeaderBounds(head);
          if (status >= 300 && status < 400) throw this._failure('redirect_denied', status);
        },
      });
      const json = answeredObject(answer);
      if (answer.status < 200 || answer.status > 299) throw refusal(answer, json);
      if (!json) throw new FormatError('Expected a JSON object');
      return { status: answer.status, json };
    } catch (error) {
      if (error instanceof Failure) throw error;
      if (error instanceof TimeoutError) throw this._failure('timeout');
      if (error instanceof FormatError) throw this._failure('response_invalid', status);
      throw this._failure(isLate ? 'timeout' : 'transport_unavailable', status);
    } finally {
      timer.cancel();
    }
  }

  /** Reads data that may be faulty, which fails with a code that callers know. */
  read<T>(code: string, status: number, read: () => T): T {
    try {
      return read();
    } catch (error) {
      if (error instanceof FormatError) throw this._failure(code, status);
      throw error;
    }
  }

  /** Notes what the shop has answered to the thing with this id. Fails when it has said something else before. */
  witness(id: string, answer: JsonObject, status: number): void {
    const witness = JSON.stringify(answer);
    const known = this._witnesses.get(id);
    if (known !== undefined && known !== witness) throw this._failure('receipt_changed', status);
    this._witnesses.delete(id);
    this._witnesses.set(id, witness);
    dropOldest(this._witnesses, mostWitnesses);
  }

  private _failure(code: string, status?: number): Failure {
    const { failure: Failure, code: service } = this._options;
    return new Failure(`${service}_${code}`, status);
  }
}

/** Whether an address names one of the shop's own servers and nothing on it. */
function isShopBase({ scheme, host, port, userInfo, path, query, fragment }: Uri): boolean {
  return (
    scheme === 'https' &&
    (host === buildSettings.storeHost || host === buildSettings.webAppHost) &&
    port === 443 &&
    !userInfo &&
    (path === '' || path === '/') &&
    query === undefined &&
    fragment === undefined
  );
}

/** Refuses an answer whose headers are too many, too long or broken. */
function checkHeaderBounds({ headerList }: HttpHead): void {
  const bytes = headerList.reduce((sum, [name, value]) => sum + utf8Length(name) + utf8Length(value), 0);
  const isBroken = headerList.some((header) => /[\r\n]/.test(header.join('')));
  if (headerList.length > 64 || bytes > 32_768 || isBroken)
    throw new FormatError('Headers exceeded their bounds');
}

/** The object in an answer that says it is JSON, and is. In it 5.0 is no whole number. */
function answeredObject({ headers, body }: CompleteResponse): JsonObject | undefined {
  const type = (headers.get('content-type') ?? '').split(';', 1)[0]?.trim().toLowerCase() ?? '';
  if (type !== 'application/json' && !/^application\/.*\+json$/.test(type)) return undefined;
  const value = parseExactJson(decodeUtf8(body) ?? '');
  return isJsonObject(value) ? value : undefined;
}
