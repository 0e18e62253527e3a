/*
 * Runs the real WebFrames proxy on loopback before a small origin server that answers for both
 * shop.example and other.example. `open` builds this scene anew for each test: `address` turns a
 * true URL into the one a frame loads, and `get` fetches it with the headers of a browser. Tests
 * compare the answer with three logs that fill meanwhile: what the origin was asked, which URLs
 * were judged, and which events the page told.
 */
import { createServer, type IncomingHttpHeaders, request } from 'node:http';
import { text as textOf } from 'node:stream/consumers';
import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import type { WebViewEvent } from '../app/platform/platform.ts';
import { Network } from './network.ts';
import { atEnd, listen } from './test-scene.testing.ts';
import { WebFrames } from './web-frames.ts';

/**
 * The links differ in quoting, escaping and completeness, as rewriting has to cope with each form.
 * No charset is declared and ß goes out as a single latin1 byte, which decoding as UTF-8 would
 * destroy.
 */
const document = `<html><head><title>ß</title></head>
<a href="https://other.example/a?b=1&amp;c" target=_blank>1</a><a href='//shop.example/x'>2</a><a href="/near">3</a>
<a href="mailto:me@shop.example">4</a><form action=https://shop.example:8443/><input type=file></form>
<iframe src="/inside"></iframe></html>`;

/** A browser with a frame before a server that two names lead to. */
async function open({ scripts = true } = {}) {
  const asked: { readonly url: string; readonly headers: IncomingHttpHeaders }[] = [];
  const port = await listen(
    createServer(({ url = '', headers }, response) => {
      asked.push({ url, headers });
      // Max-Age=0 expires `old` at once, so a later request to this host may carry `id=5` and
      // nothing else.
      response.setHeader('Set-Cookie', ['id=5; Path=/; HttpOnly', `old=; Max-Age=0`]);
      response.setHeader('X-Frame-Options', 'DENY');
      if (url === '/leads') response.writeHead(302, { Location: 'https://other.example/end#here' }).end();
      else if (url === '/breaks') response.destroy();
      else if (url === '/packed')
        response.writeHead(200, { 'Content-Encoding': 'gzip' }).end(gzipSync(Buffer.alloc(20_000_000)));
      else response.setHeader('Content-Type', 'text/html').end(document, 'latin1');
    }),
  );
  const frames = new WebFrames();
  atEnd(() => frames.close());
  const events: WebViewEvent[] = [];
  const judged: string[] = [];
  const page = await frames.open({
    scripts,
    network: new Network({ 'shop.example': port, 'other.example': port }, false),
    // Logs before it decides, so refused addresses stand in `judged` as well.
    mayNavigate: async (url) => {
      judged.push(url);
      return url.startsWith('https:');
    },
    tell: (event) => events.push(event),
  });
  /** Asks for an address as browsers do: every name below "localhost" is this machine. */
  const get = async (
    address: string,
    { destination = 'iframe', referer = '', ...others }: Readonly<Record<string, string>> = {},
  ) => {
    const { host, port, pathname, search } = new URL(address);
    // The proxy finds the page by the Host header, so this must be the frame's name although the
    // connection goes to 127.0.0.1. `own=1` plays a cookie of the browser itself; `others` comes
    // last so that a test can add headers.
    const headers = { host, 'sec-fetch-dest': destination, cookie: 'own=1', referer, ...others };
    const options = { host: '127.0.0.1', port, path: pathname + search, headers };
    const answer = await new Promise<import('node:http').IncomingMessage>((resolve, reject) => {
      request(options, resolve).on('error', reject).end();
    });
    answer.setEncoding('latin1');
    return { status: answer.statusCode, headers: answer.headers, body: await textOf(answer) };
  };
  return { page, asked, events, judged, get, address: (url: string) => page.addressOf(url) };
}

test('a document leads on through the host, whatever it says of frames', async () => {
  const { page, get, address, events } = await open();
  const { status, headers, body } = await get(address('https://shop.example/start'));
  expect([status, headers['x-frame-options'], headers['set-cookie']]).toEqual([200, undefined, undefined]);
  expect(body).toContain('<title>ß</title>');
  // `/near` may stay, because a browser resolves it against the frame's own address; the iframe's
  // path can't, since it moves to an `.inner.` name.
  const links = [...body.matchAll(/(?:href|action|src)=["']?([^"'\s>]+)/g)].map((match) => match[1]);
  expect(links).toEqual([
    address('https://other.example/a?b=1&amp;c'),
    address('https://shop.example/x'),
    '/near',
    address('mailto:me@shop.example'),
    address('https://shop.example:8443/'),
    address('https://shop.example/inside').replace('.page.', '.inner.'),
  ]);
  expect(body).not.toContain('_blank');
  expect(body).toContain('<input type=file disabled>');
  page.drawn();
  expect(events.at(-1)).toEqual({ kind: 'finished', url: 'https://shop.example/start' });
});

test('each document is judged by its true address, also after a redirect', async () => {
  const { judged, get, address, asked } = await open();
  const { status, headers } = await get(address('https://shop.example/leads'));
  // The fragment must survive. `get` follows no redirect, so the target is missing from `judged`
  // below.
  expect([status, headers.location]).toEqual([302, address('https://other.example/end#here')]);
  // On a 204 a browser keeps the document it has.
  expect((await get(address('mailto:me@shop.example'))).status).toBe(204);
  expect((await get(address('http://shop.example/'))).status).toBe(204);
  expect(judged).toEqual(['https://shop.example/leads', 'mailto:me@shop.example', 'http://shop.example/']);
  expect(asked).toHaveLength(1);
  // Somebody who has no key to the page finds nothing.
  expect((await get(address('https://shop.example/').replace(/[0-9a-f]{32}/, 'a'.repeat(32)))).status).toBe(
    404,
  );
});

test('cookies go back to the host of the document alone, and none of the browser comes along', async () => {
  const { asked, get, address } = await open();
  const start = address('https://shop.example/start');
  await get(start, { referer: 'http://127.0.0.1:8780/' });
  await get(address('https://shop.example/next'), { referer: start });
  await get(address('https://other.example/sign.png'), { destination: 'image', referer: start });
  // Row one shows `own=1` and a foreign referer held back, row two the stored cookie returned, row
  // three that `id=5` isn't given to another host.
  const seen = asked.map(({ url, headers: { cookie, referer } }) => [url, cookie, referer]);
  expect(seen).toEqual([
    ['/start', undefined, undefined],
    ['/next', 'id=5', 'https://shop.example/start'],
    ['/sign.png', undefined, 'https://shop.example/start'],
  ]);
});

// 20,000,000 zero bytes pack into roughly 20 kB, so the size in transit doesn't give the second
// case away; it shows during unpacking.
test.each([
  ['is lost', 'https://shop.example/breaks', 502],
  ['unpacks to more than any page has', 'https://shop.example/packed', 502],
  ['is not allowed', 'mailto:me@shop.example', 204],
])('a document that %s leaves nothing behind that could lead past the host', async (_, url, status) => {
  const { get, address } = await open();
  const answer = await get(address(url));
  expect(answer.status).toBe(status);
  expect(answer.headers['content-security-policy']).toMatch(
    /^default-src ('none'|http:\/\/\*\.[0-9a-f]{32}\.)/,
  );
});

test('nobody without a key, and no address that is too long, gets a document without a policy', async () => {
  const { get, address } = await open();
  const stranger = address('https://shop.example/').replace(/[0-9a-f]{32}/, 'a'.repeat(32));
  expect((await get(stranger)).headers['content-security-policy']).toBe("default-src 'none'");
  // This exceeds Node's default limit of 16 KiB for headers. The proxy then destroys the socket,
  // so the client gets an error and no document at all.
  await expect(get(address(`https://shop.example/${'a'.repeat(20_000)}`))).rejects.toThrow();
});

test('a frame inside neither ends the page nor leaves a worker behind', async () => {
  const { get, address, events } = await open();
  const { body } = await get(address('https://shop.example/breaks'));
  const ended = () => events.filter(({ kind }) => kind === 'failed').length;
  const say = (word: string) =>
    get(address('https://shop.example/'), { destination: 'empty', 'frame-word': word });
  await say('lost');
  // The right shape, but not the ticket that was given out.
  await say(`lost ${'0'.repeat(32)}`);
  expect(ended()).toBe(0);
  // The document sent for the failed load carries its ticket. Without a match the word stays
  // incomplete and the count below would remain 0.
  const [ticket = ''] = /(?<=' )[0-9a-f]{32}(?=')/.exec(body) ?? [];
  await say(`lost ${ticket}`);
  await say(`lost ${ticket}`);
  expect(ended()).toBe(1);
  // Browsers fetch a worker's script with these headers; a refused script can't be registered.
  const worker = { destination: 'serviceworker', 'service-worker': 'script' };
  expect((await get(address('https://shop.example/worker.js'), worker)).status).toBe(403);
});

test('where no scripts run, whatever is lost is the page itself', async () => {
  const { get, address, events } = await open({ scripts: false });
  await get(address('https://shop.example/breaks'));
  // The same address told no failure by itself in the test above, where a script had to report it
  // with the ticket.
  expect(events.at(-1)).toEqual({ kind: 'failed' });
});
