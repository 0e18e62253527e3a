import type { Clock } from '../../base/clock.ts';
import { delay } from '../../base/clock.ts';
import { ConnectionError } from '../../base/errors.ts';
import type { HttpClient, HttpRequest, HttpResponse } from '../../platform/platform.ts';
import { picturelessAnswers } from './public-image-file-service.ts';

// Loaded with the first of them otherwise: no test waits for that, whose clock it drives itself.
await picturelessAnswers();

export interface ScriptedAnswer {
  readonly status?: number;
  readonly reason?: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly chunks?: readonly (string | Uint8Array)[];
  /** Waits before the head, and before each chunk. */
  readonly headAfter?: number;
  readonly pace?: number;
  readonly fails?: Error;
  /** Breaks the body off behind the last chunk. */
  readonly breaks?: Error;
  /** Says nothing more behind the last chunk. */
  readonly hangs?: boolean;
}

/** For tests: gives the scripted answers one after another, the last one for ever. */
export class ScriptedHttp implements Pick<HttpClient, 'send'> {
  readonly requests: HttpRequest[] = [];
  /** Transfers that were neither read to their end nor cancelled. */
  open = 0;
  private readonly _clock: Clock;
  private readonly _answers: ScriptedAnswer[];

  constructor(clock: Clock, answers: readonly ScriptedAnswer[]) {
    this._clock = clock;
    this._answers = [...answers];
  }

  get client(): HttpClient {
    return this as unknown as HttpClient;
  }

  async send(request: HttpRequest): Promise<HttpResponse> {
    if (request.signal?.aborted) throw new ConnectionError('aborted', { aborted: true });
    this.requests.push(request);
    const answer = (this._answers.length > 1 ? this._answers.shift() : this._answers[0]) ?? {};
    const { status = 200, reason = '', headers = {}, headAfter = 0, fails } = answer;
    this.open++;
    let over = false;
    const end = () => {
      if (!over) this.open--;
      over = true;
    };
    request.signal?.addEventListener('abort', end);
    await this._wait(headAfter, request.signal);
    if (fails || over) {
      end();
      throw fails ?? new ConnectionError('aborted', { aborted: true });
    }
    return {
      status,
      reason,
      headers: new Map(Object.entries(headers)),
      headerList: Object.entries(headers),
      body: this._body(answer, end),
      cancel: end,
    };
  }

  private async *_body({ chunks = [], pace = 0, breaks, hangs }: ScriptedAnswer, end: () => void) {
    for (const chunk of chunks) {
      await this._wait(pace);
      yield typeof chunk === 'string' ? new TextEncoder().encode(chunk) : chunk;
    }
    if (hangs) await new Promise(() => undefined);
    end();
    if (breaks) throw breaks;
  }

  private async _wait(ms: number, signal?: AbortSignal): Promise<void> {
    if (ms > 0) await delay(this._clock, ms, signal);
  }
}
