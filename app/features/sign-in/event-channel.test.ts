/*
 * Opens event channels through a fake `connect`, which records the request, fails at once or never
 * answers. The tests pin down what a request carries with and without a session, which addresses
 * are refused, and when waiting ends.
 */
import { describe, expect, test } from 'vitest';
import { TimeoutError } from '../../base/errors.ts';
import { Uri } from '../../base/uri.ts';
import type { HostSocket, Platform, SocketRequest } from '../../platform/platform.ts';
import { AuthScene } from './auth-scene.testing.ts';

function sceneWithSockets(connect: (request: SocketRequest) => Promise<HostSocket>): AuthScene {
  return new AuthScene({ platform: { sockets: { connect } } as Platform });
}

/**
 * 443 is the default port of wss, so this is the same address as without it; the first test
 * expects the URL with no port.
 */
const endpoint = Uri.parse('wss://zelvora.example:443/wordpress-ws') as Uri;

test('the shopper is known by the token, a guest by none', async () => {
  const requests: SocketRequest[] = [];
  const scene = sceneWithSockets(async (request) => {
    requests.push(request);
    return {} as HostSocket;
  });
  await scene.auth.openEventChannel(endpoint, '0');
  await scene.signIn();
  await scene.auth.openEventChannel(endpoint, '12');
  expect(requests).toMatchObject([
    { url: 'wss://zelvora.example/wordpress-ws', protocols: ['zelvora.shopper'], pingIntervalMs: 25_000 },
    { headers: { Authorization: 'Bearer token-one', 'Last-Event-ID': '12' } },
  ]);
  // `toMatchObject` passes over extra headers, so only this exact comparison shows that a guest
  // sends no `Authorization`.
  expect(requests[0]?.headers).toEqual({ 'Last-Event-ID': '0' });
});

describe('the token goes to no other address', () => {
  test.each([
    'ws://zelvora.example/wordpress-ws',
    'wss://evil.example/wordpress-ws',
    'wss://zelvora.example:8443/wordpress-ws',
    'wss://zelvora.example@evil.example/wordpress-ws',
    'wss://me@zelvora.example/wordpress-ws',
    'wss://zelvora.example/wordpress-ws/',
    'wss://zelvora.example/wordpress-ws?',
    'wss://zelvora.example/wordpress-ws#x',
  ])('%s', async (address) => {
    // This error has no `status`, so an address that got as far as the socket would fail the
    // expectation of 400.
    const { auth } = sceneWithSockets(() => Promise.reject(new Error('connected')));
    const opening = auth.openEventChannel(Uri.parse(address) as Uri, '0');
    await expect(opening).rejects.toMatchObject({ status: 400 });
  });
});

test('a connection that does not open in 15 seconds is given up', async () => {
  let aborted = false;
  const scene = sceneWithSockets(({ signal }) => {
    signal?.addEventListener('abort', () => (aborted = true));
    return new Promise(() => undefined);
  });
  // The expectation is attached before the clock moves, so that the rejection finds a handler when
  // it comes.
  const opening = expect(scene.auth.openEventChannel(endpoint, '0')).rejects.toBeInstanceOf(TimeoutError);
  await scene.clock.advance(15_000);
  await opening;
  expect(aborted).toBe(true);
});
