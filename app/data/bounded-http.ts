import { ValueNotifier } from '../base/change-notifier.ts';
import { type Clock, systemClock } from '../base/clock.ts';
import { ConnectionError, TimeoutError } from '../base/errors.ts';
import { isLost } from '../base/is-lost.ts';
import { within } from '../base/time-limit.ts';
import type { HttpClient, HttpResponse } from '../platform/platform.ts';
import { readBounded } from './response-body.ts';
import { ShopClock, type ShopClockMemory } from './shop-clock.ts';

/** The headers of a request. */
export type Headers = Readonly<Record<string, string>>;

/** An answer whose whole body has arrived. */
export interface CompleteResponse {
  readonly status: number;
  /** Lower-case names. */
  readonly headers: ReadonlyMap<string, string>;
  readonly body: Uint8Array;
}

/** The bounds of one request. Times are in milliseconds. */
export interface RequestBounds {
  readonly body?: string | Uint8Array;
  /** Ends the request as soon as it is given. */
  readonly signal?: AbortSignal;
  /** The longest body that is accepted; 4 MiB when not given. */
  readonly maxBytes?: number;
  /** For the whole exchange; none when not given. */
  readonly totalTimeout?: number;
  /** Until status and headers are there; 18 s, or the total time. */
  readonly headTimeout?: number;
  /** From the headers to the last byte; 25 s, or the total time. */
  readonly bodyTimeout?: number;
  /** Sees status and headers before the body is read; throwing ends the request with that failure. */
  readonly onHead?: (head: HttpResponse) => void | Promise<void>;
}

/**
 * HTTP client with time-outs and size limits: every request ends, and leaves nothing open. Every status is an answer,
 * redirects too. Size limits count the unpacked body.
 */
export class BoundedHttp {
  /** The time that the answers tell. */
  readonly shopClock: ShopClock;
  /** False from the first request that is lost to the next answer, whatever it says. */
  readonly reached = new ValueNotifier(true);
  private readonly _client: HttpClient;
  private readonly _open = new Set<AbortController>();
  private _closed = false;

  constructor(client: HttpClient, clock: Clock = systemClock, memory?: ShopClockMemory) {
    this._client = client;
    this.shopClock = new ShopClock(clock, memory);
  }

  async send(
    method: string,
    url: string,
    headers: Headers,
    bounds: RequestBounds = {},
  ): Promise<CompleteResponse> {
    const { signal, totalTimeout } = bounds;
    const aborted = () => new ConnectionError('Request aborted', { url, aborted: true });
    if (this._closed || signal?.aborted) throw aborted();

    const trigger = new AbortController();
    const abort = () => trigger.abort();
    const abortion = new Promise<never>((_, reject) => {
      trigger.signal.addEventListener('abort', () => reject(aborted()), { once: true });
    });
    this._open.add(trigger);
    signal?.addEventListener('abort', abort, { once: true });
    const timer = totalTimeout === undefined ? undefined : this.shopClock.after(totalTimeout, abort);
    try {
      return await Promise.race([this._exchange(method, url, headers, bounds, trigger.signal), abortion]);
    } catch (error) {
      if (isLost(error) || error instanceof TimeoutError) this.reached.value = false;
      abort(); // whatever of the request is still under way ends here
      throw error;
    } finally {
      timer?.cancel();
      signal?.removeEventListener('abort', abort);
      this._open.delete(trigger);
    }
  }

  /** Ends every request under way and refuses new ones. */
  close(): void {
    this._closed = true;
    for (const trigger of [...this._open]) trigger.abort();
  }

  private async _exchange(
    method: string,
    url: string,
    headers: Headers,
    bounds: RequestBounds,
    signal: AbortSignal,
  ): Promise<CompleteResponse> {
    const { body, maxBytes = 4_194_304, totalTimeout, onHead } = bounds;
    const { headTimeout = totalTimeout ?? 18_000, bodyTimeout = totalTimeout ?? 25_000 } = bounds;
    const response = await within(
      this.shopClock,
      headTimeout,
      this._client.send({ method, url, headers, body, signal }),
      'Response head timed out',
    );
    this.shopClock.hear(response.headers);
    this.reached.value = true;
    await onHead?.(response);
    const bytes = await readBounded(response, maxBytes, { timeout: bodyTimeout, clock: this.shopClock });
    return { status: response.status, headers: response.headers, body: bytes };
  }
}
