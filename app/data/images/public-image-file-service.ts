import { type Clock, delay, systemClock } from '../../base/clock.ts';
import { ConnectionError, TimeoutError } from '../../base/errors.ts';
import { parseInteger } from '../../base/json.ts';
import { within } from '../../base/time-limit.ts';
import type { HttpClient, HttpRequest, HttpResponse } from '../../platform/platform.ts';
import { isCompressed } from '../response-body.ts';
import { imageSizes, isReadyMedia } from './image-answer.ts';
import { type ImageLoadDetails, type ImageLoadPhase, ImageLoadState } from './image-load-state.ts';
import type { PublicImageTransfers } from './public-image-transfers.ts';

const silenceLimitMs = 20_000;
const preparationLimitMs = 90_000;
const maxRedirects = 5;

/** The answer to one picture request, as the cache takes it. */
export interface ImageFileAnswer {
  /** 200, 206 or 304. */
  readonly status: number;
  readonly reason: string;
  readonly headers: ReadonlyMap<string, string>;
  readonly contentLength: number | undefined;
  readonly body: AsyncIterable<Uint8Array>;
  readonly receivedAt: number;
}

/**
 * Downloads pictures: polls while the media host still prepares one, publishes the load state of each address, and says
 * in its failures what went wrong.
 */
export class PublicImageFileService {
  private readonly _http: HttpClient;
  private readonly _transfers: PublicImageTransfers;
  private readonly _clock: Clock;
  private readonly _wait: (ms: number, url: string) => Promise<void>;
  /** A request was lost, and nothing has been answered since: who is out of reach is not asked twice each time. */
  private _isCutOff = false;
  private _loadCounter = 0;
  /** For each address the load whose progress is published: the newest. */
  private readonly _currentLoads = new Map<string, number>();

  /** `wait` lets the time pass until a picture in preparation is asked for again; when it fails, that is given up. */
  constructor(
    http: HttpClient,
    transfers: PublicImageTransfers,
    clock: Clock = systemClock,
    wait: (ms: number, url: string) => Promise<void> = (ms) => delay(clock, ms),
  ) {
    this._http = http;
    this._transfers = transfers;
    this._clock = clock;
    this._wait = wait;
  }

  async get(url: string, headers: Readonly<Record<string, string>> = {}): Promise<ImageFileAnswer> {
    const load = this._begin(url);
    try {
      const response = await this._awaitPicture(load, headers);
      if (![200, 206, 304].includes(response.status)) throw await refuse(load, response);
      return this._answer(load, response);
    } catch (error) {
      const latest = this._transfers.state(url);
      load.report('failed', {
        ...latest,
        failureStage: latest?.failureStage ?? failureStage(error, latest),
      });
      load.end();
      throw error;
    }
  }

  private _begin(url: string): Load {
    const number = ++this._loadCounter;
    const start = this._clock.monotonic();
    this._currentLoads.set(url, number);
    this._transfers.begin(url);
    const load: Load = {
      url,
      mediaEvent: undefined,
      rerequested: false,
      elapsed: () => this._clock.monotonic() - start,
      report: (phase, details = {}) => {
        if (this._currentLoads.get(url) !== number) return;
        const { mediaEvent, rerequested } = load;
        const state = { ...details, mediaEvent, rerequested, elapsedMs: load.elapsed() };
        this._transfers.record(url, new ImageLoadState(phase, state));
      },
      end: () => {
        if (this._currentLoads.get(url) === number) this._currentLoads.delete(url);
      },
    };
    return load;
  }

  /** Asks until the media host has the picture ready. */
  private async _awaitPicture(load: Load, headers: Readonly<Record<string, string>>): Promise<HttpResponse> {
    load.report('waitingHeaders');
    for (;;) {
      const response = await this._send(load.url, headers);
      if (response.status !== 202) return response;
      load.report('preparing', { status: 202 });
      const { preparingEvent } = await picturelessAnswers();
      load.mediaEvent = await preparingEvent(response, this._clock);
      load.report('preparing', { status: 202 });
      response.cancel();
      const seconds = Math.min(10, Math.max(1, parseInteger(response.headers.get('retry-after') ?? '') ?? 3));
      if (load.elapsed() + seconds * 1000 >= preparationLimitMs) {
        throw new TimeoutError('Image preparation did not finish');
      }
      await this._wait(seconds * 1000, load.url);
      load.rerequested = true;
      load.report('preparing', { status: 202 });
    }
  }

  /** The head of the answer, redirects followed. */
  private async _send(url: string, headers: Readonly<Record<string, string>>): Promise<HttpResponse> {
    const abort = new AbortController();
    try {
      const answer = this._follow({ url, headers, signal: abort.signal });
      return await within(this._clock, silenceLimitMs, answer, 'Image response headers timed out');
    } catch (error) {
      abort.abort();
      throw error;
    }
  }

  private async _follow(request: HttpRequest): Promise<HttpResponse> {
    let { url } = request;
    for (let redirects = 0; ; redirects++) {
      const send = () => this._http.send({ ...request, url });
      // A weak line loses single requests, and nobody has to see that.
      const response = await send().catch((error: unknown) => {
        if (this._isCutOff) throw error;
        this._isCutOff = true;
        return send();
      });
      this._isCutOff = false;
      const target = redirectTarget(response, url);
      if (target === undefined) return response;
      response.cancel();
      if (redirects === maxRedirects) throw new ConnectionError('Redirect limit exceeded', { url });
      url = target;
    }
  }

  private _answer(load: Load, response: HttpResponse): ImageFileAnswer {
    const { status } = response;
    const headers = new Map(response.headers);
    const { contentLength, total } = imageSizes(status, headers);
    if (isCompressed(headers)) headers.delete('content-length');
    load.mediaEvent = isReadyMedia(headers) ? 'preview.ready' : undefined;
    load.report('transferring', { total, status });
    return {
      status,
      reason: response.reason,
      headers,
      contentLength,
      body: this._watch(load, response, total),
      receivedAt: this._clock.now(),
    };
  }

  /** Passes the body on, publishing what has come; a body that falls silent fails. */
  private async *_watch(
    load: Load,
    response: HttpResponse,
    total: number | undefined,
  ): AsyncGenerator<Uint8Array> {
    const { status } = response;
    const chunks = response.body[Symbol.asyncIterator]();
    let received = 0;
    try {
      for (;;) {
        const next = await within(this._clock, silenceLimitMs, chunks.next(), 'Image body timed out');
        if (next.done) break;
        received += next.value.length;
        load.report('transferring', { received, total, status });
        yield next.value;
      }
      load.report('received', { received, total, status });
    } catch (error) {
      load.report('failed', { received, total, status });
      throw error;
    } finally {
      response.cancel();
      load.end();
    }
  }
}

/** One run of `get`: what it remembers, and its right to publish. */
interface Load {
  readonly url: string;
  mediaEvent: string | undefined;
  rerequested: boolean;
  elapsed(): number;
  report(phase: ImageLoadPhase, details?: Partial<ImageLoadDetails>): void;
  end(): void;
}

let pictureless: typeof import('./pictureless-answer.ts') | undefined;

/** Lazy loading of the code for answers without a picture, which are rare: no start waits for it. */
export async function picturelessAnswers() {
  pictureless ??= await import('./pictureless-answer.ts');
  return pictureless;
}

async function refuse(load: Load, response: HttpResponse): Promise<ConnectionError> {
  const { status, reason, headers } = response;
  const { imageRefusal } = await picturelessAnswers();
  load.mediaEvent = undefined;
  load.report('failed', { status, ...imageRefusal(status, reason, headers) });
  response.cancel();
  return new ConnectionError(`Image request returned HTTP ${status}`, { url: load.url });
}

function failureStage(error: unknown, latest: ImageLoadState | undefined): string | undefined {
  if (error instanceof TimeoutError) return 'مهلت بارگیری تصویر تمام شد.';
  if (error instanceof ConnectionError && latest?.phase === 'waitingHeaders') {
    return 'ارتباط برای بارگیری تصویر برقرار نشد.';
  }
  return undefined;
}

/** Where a redirect leads; nothing when the answer is none, or leads out of https. */
function redirectTarget(response: HttpResponse, from: string): string | undefined {
  const location = response.headers.get('location');
  if (![301, 302, 303, 307, 308].includes(response.status) || !location) return undefined;
  try {
    const { protocol, username, password, href } = new URL(location, from);
    return protocol === 'https:' && !username && !password ? href : undefined;
  } catch {
    return undefined; // leads nowhere
  }
}
