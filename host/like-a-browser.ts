import { request } from 'node:http';
import { buffer } from 'node:stream/consumers';

/**
 * Where a program without a browser finds an address of the page, and what it has to say there. Browsers take every
 * name below "localhost" for this machine; other programs may not know it.
 */
export function likeABrowser(address: string | URL): {
  readonly url: string;
  readonly headers: Readonly<Record<string, string>>;
} {
  const url = new URL(address);
  const headers = { Host: url.host };
  url.hostname = '127.0.0.1';
  return { url: url.href, headers };
}

interface Asked {
  readonly method?: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string;
}

/** Asks at such an address. `fetch` cannot: it names the host by itself. */
export function askLikeABrowser(address: string, { method, headers, body }: Asked = {}): Promise<Response> {
  const page = likeABrowser(address);
  return new Promise((resolve, reject) => {
    request(page.url, { method, headers: { ...headers, ...page.headers }, agent: false })
      .on('response', (answer) => {
        const given = Object.entries(answer.headersDistinct).flatMap(([name, values = []]) =>
          values.map((value): [string, string] => [name, value]),
        );
        buffer(answer).then(
          (bytes) => resolve(new Response(bytes, { status: answer.statusCode ?? 0, headers: given })),
          reject,
        );
      })
      .on('error', reject)
      .end(body);
  });
}
