import type { Clock } from '../../base/clock.ts';
import { ConnectionError, FormatError } from '../../base/errors.ts';
import type { PictureDecoder } from '../../data/images/picture-decoder.ts';
import { type ScriptedAnswer, ScriptedHttp } from '../../data/images/scripted-http.testing.ts';
import type { Files, HttpClient, HttpRequest, Platform } from '../../platform/platform.ts';

/** A picture server in memory, for tests and for the design gallery: every address has answers of its own. */
export class ScriptedPhotoServer {
  /** The addresses in the order in which they were asked for. */
  readonly asked: string[] = [];
  private readonly _clock: Clock;
  private readonly _scripts = new Map<string, ScriptedHttp>();

  constructor(clock: Clock) {
    this._clock = clock;
  }

  /** What the address answers from now on, one after another, the last one for ever. */
  answer(url: string, ...answers: readonly ScriptedAnswer[]): void {
    this._scripts.set(url, new ScriptedHttp(this._clock, answers));
  }

  /** The disk keeps nothing. */
  get platform(): Pick<Platform, 'http' | 'files'> {
    const http: Pick<HttpClient, 'send'> = { send: (request) => this._send(request) };
    const files = {
      directories: { cache: '/cache' },
      list: async () => [],
      read: async () => Promise.reject(new Error('not_found')),
      write: async () => undefined,
      delete: async () => undefined,
    };
    return { http: http as HttpClient, files: files as unknown as Files };
  }

  private async _send(request: HttpRequest) {
    this.asked.push(request.url);
    const script = this._scripts.get(request.url);
    if (!script) throw new ConnectionError('Nobody answers', { url: request.url });
    return script.send(request);
  }
}

/** Takes the text "600x450" for a picture of that size, and counts the pictures that are still in memory. */
export class TextPictureDecoder implements PictureDecoder {
  alive = 0;

  async decode(bytes: Uint8Array, limit = Number.POSITIVE_INFINITY) {
    const [width = 0, height = 0] = new TextDecoder().decode(bytes).split('x').map(Number);
    if (!(width > 0 && height > 0)) throw new FormatError('Not a picture');
    this.alive++;
    const scale = Math.min(1, limit / width);
    return { width: width * scale, height: height * scale, close: () => void this.alive-- };
  }
}
