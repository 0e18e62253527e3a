import { request } from 'node:http';
import { buildSettings } from '../app/base/build-settings.ts';
import type { JsonObject } from '../app/base/json.ts';
import type { SampleShop } from './server.ts';

export interface Reply {
  readonly status: number;
  readonly reason: string;
  readonly headers: Readonly<Record<string, string | string[] | undefined>>;
  readonly body: Buffer;
  readonly json: JsonObject;
}

/** HTTP client for tests that resolves the shop's host names. An address without a host means the store. */
export function ask(
  shop: SampleShop,
  address: string,
  options: { method?: string; headers?: Record<string, string>; body?: string | JsonObject } = {},
): Promise<Reply> {
  const url = new URL(address, `https://${buildSettings.storeHost}`);
  // An object is sent as JSON text, a string as it is. Having a body also turns the default method
  // from GET into POST.
  const body = typeof options.body === 'object' ? JSON.stringify(options.body) : options.body;
  return new Promise((resolve, reject) => {
    const sent = request(
      {
        host: '127.0.0.1',
        port: shop.port,
        path: url.pathname + url.search,
        method: options.method ?? (body === undefined ? 'GET' : 'POST'),
        headers: { host: url.host, ...options.headers },
      },
      (message) => {
        const chunks: Buffer[] = [];
        message.on('data', (chunk: Buffer) => chunks.push(chunk));
        message.on('error', reject);
        message.on('end', () => {
          const bytes = Buffer.concat(chunks);
          resolve({
            status: message.statusCode ?? 0,
            reason: message.statusMessage ?? '',
            headers: message.headers,
            body: bytes,
            // Parsed only when it is read, so a reply that isn't JSON throws there and its other
            // fields stay usable.
            get json() {
              return JSON.parse(bytes.toString()) as JsonObject;
            },
          });
        });
      },
    );
    sent.on('error', reject);
    sent.end(body);
  });
}
