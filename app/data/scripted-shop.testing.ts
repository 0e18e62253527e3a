import { ConnectionError } from '../base/errors.ts';
import type { JsonValue } from '../base/json.ts';
import { Uri } from '../base/uri.ts';
import { encodeUtf8 } from '../base/utf8.ts';
import type { HttpClient, HttpRequest, HttpResponse } from '../platform/platform.ts';

export interface ScriptedAnswer {
  readonly status?: number;
  /** JSON, or text as it stands. */
  readonly body?: unknown;
  readonly headers?: Readonly<Record<string, string>>;
}

export interface ScriptedRequest {
  readonly method: string;
  readonly path: string;
  readonly query: Readonly<Record<string, string>>;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string;
}

type Script =
  ScriptedAnswer | number | ((request: ScriptedRequest) => ScriptedAnswer | Promise<ScriptedAnswer>);

/** A shop for tests: answers each path as told, 404 for all others, and remembers what it was asked. */
export class ScriptedShop implements HttpClient {
  readonly requests: ScriptedRequest[] = [];
  online = true;
  private readonly _answers = new Map<string, Script>();
  private readonly _losses = new Map<string, number>();

  /** A number is a bare status. */
  on(path: string, answer: Script): this {
    this._answers.set(path, answer);
    return this;
  }

  /** The line loses so many of the next requests for this path. */
  lose(path: string, times: number): this {
    this._losses.set(path, times);
    return this;
  }

  /** The paths that were asked for since the last call, in order. */
  takePaths(): string[] {
    return this.requests.splice(0).map(({ path }) => path);
  }

  async send({ method = 'GET', url, headers = {}, body = '' }: HttpRequest): Promise<HttpResponse> {
    const uri = Uri.parse(url);
    const path = uri?.path ?? '';
    const query = Object.fromEntries(
      [...(uri?.queryValues ?? [])].map(([key, [value = '']]) => [key, value]),
    );
    const request = { method, path, query, headers, body: String(body) };
    this.requests.push(request);
    if (!this.online) throw new ConnectionError('Offline', { url });
    const losses = this._losses.get(path) ?? 0;
    if (losses > 0) {
      this._losses.set(path, losses - 1);
      throw new ConnectionError('Connection lost', { url });
    }
    const script = this._answers.get(path) ?? 404;
    const answer =
      typeof script === 'number'
        ? { status: script }
        : typeof script === 'function'
          ? await script(request)
          : script;
    const text = typeof answer.body === 'string' ? answer.body : JSON.stringify(answer.body ?? {});
    const list = Object.entries(answer.headers ?? {});
    return {
      status: answer.status ?? 200,
      reason: '',
      headers: new Map(list),
      headerList: list,
      body: (async function* () {
        yield encodeUtf8(text);
      })(),
      cancel: () => undefined,
    };
  }

  download(): Promise<never> {
    return Promise.reject(new ConnectionError('Nothing to download'));
  }

  async setProxy(): Promise<void> {}
}

/** A product as the shop sends it. */
export function sampleProduct(id: number, more: Record<string, JsonValue> = {}) {
  return { id, name: `Board ${id}`, type: 'simple', sku: `S${id}`, is_in_stock: true, ...more };
}
