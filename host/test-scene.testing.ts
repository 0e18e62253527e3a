/*
 * Starts platforms and servers for tests and ends them afterwards. Whatever is started puts its
 * ending on a shared list, which a hook set up on import empties after each test. As the newest
 * goes first, the platform from `serve` ends before the server it talks to.
 */
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach } from 'vitest';
import { createTestPlatform, type TestPlatform, type TestPlatformOptions } from './test-platform.testing.ts';

const endings: (() => unknown)[] = [];
afterEach(async () => {
  // The list is emptied before the first ending runs, so one that throws is not run again after
  // the next test.
  for (const end of endings.splice(0).reverse()) await end();
});

/** Runs after the test, the newest first. */
export function atEnd(end: () => unknown): void {
  endings.push(end);
}

/** A platform that ends with the test. */
export function start(options: TestPlatformOptions = {}): TestPlatform {
  const test = createTestPlatform(options);
  atEnd(test.dispose);
  return test;
}

export async function listen(server: Server): Promise<number> {
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  atEnd(() => {
    // Connections that are kept alive would otherwise hold the server open after `close`.
    server.closeAllConnections();
    server.close();
  });
  return (server.address() as AddressInfo).port;
}

/** A platform with a shop behind the name "zelvora.example". */
export async function serve(
  answer: RequestListener,
): Promise<TestPlatform & { server: Server; port: number }> {
  const server = createServer(answer);
  const port = await listen(server);
  return { server, port, ...start({ names: { 'zelvora.example': port } }) };
}

export async function all<T>(items: AsyncIterable<T>): Promise<T[]> {
  const list: T[] = [];
  for await (const item of items) list.push(item);
  return list;
}

export async function text(body: AsyncIterable<Uint8Array>): Promise<string> {
  // Joined before decoding, since a character of several bytes may be split between two chunks.
  return new TextDecoder().decode(Buffer.concat(await all(body)));
}
