/*
 * Confirms a hand-over across real connections on this machine. The sample shop shows the normal
 * course; a bare HTTP server then writes the upgrade answer by hand, so that single headers can be
 * wrong. Both are reached through the same helper, which leads the shop's host name to a local
 * port.
 */
import { createHash } from 'node:crypto';
import { createServer } from 'node:http';
import type { Duplex } from 'node:stream';
import { expect, test } from 'vitest';
import { listen, start } from '../../../host/test-scene.testing.ts';
import { startSampleShop } from '../../../sample-shop/server.ts';
import { buildSettings } from '../../base/build-settings.ts';
import { confirmLandingShop } from './confirm-landing-shop.ts';
import { openLandingShopPeer } from './landing-shop-peer.ts';

const id = '0a'.repeat(16);

/**
 * Makes a new platform and a new peer for each call, as a peer serves one attempt only.
 */
function confirmAt(port: number): Promise<boolean> {
  const { platform } = start({ names: { [buildSettings.storeHost]: port } });
  return confirmLandingShop(openLandingShopPeer(platform.sockets), id, () => true);
}

test('the shop takes note of its visitor, or says nothing', async () => {
  const { port, shop, close } = await startSampleShop({ products: 1 });
  try {
    // The array is filled from left to right, so `handedOver` is read after the confirmation has
    // ended.
    expect([await confirmAt(port), shop.handedOver]).toEqual([true, [id]]);
    shop.switches.set('hand_off_silent');
    expect(await confirmAt(port)).toBe(false);
  } finally {
    await close();
  }
});

const reply = '{"event":"received"}';
/**
 * One complete, unmasked text frame: the first byte marks it as final and as text, the second is
 * the length, here 20. This short form holds for lengths up to 125.
 */
const frame = Buffer.concat([Buffer.of(0x81, reply.length), Buffer.from(reply)]);
/**
 * The WebSocket standard fixes this text; the server hashes it together with the client's key to
 * prove that it understood the upgrade.
 */
const guid = '258EAFA5-E914-47DA-95CA-C5AB0DC85B11';

// The second column is written straight after the protocol version, so it can bring header lines
// of its own.
test.each<[string, string, boolean]>([
  ['as it should', '101 Switching Protocols', true],
  ['with a subprotocol', '101 Switching Protocols\r\nSec-WebSocket-Protocol: zelvora', false],
  ['with an extension', '101 Switching Protocols\r\nSec-WebSocket-Extensions: permessage-deflate', false],
  ['for another key', '101 Switching Protocols\r\nSec-WebSocket-Accept: AAAA', false],
  ['from elsewhere', '302 Found\r\nLocation: /app/connect', false],
])('a connection that is answered %s', async (_, head, isConfirmed) => {
  const asked: string[][] = [];
  const server = createServer();
  server.on('upgrade', ({ url = '', headers }, stream: Duplex) => {
    asked.push([url, ...Object.keys(headers).sort()]);
    const accept = createHash('sha1').update(`${headers['sec-websocket-key']}${guid}`).digest('base64');
    // The correct value is left out where the row brings its own, so that the wrong one stands
    // alone.
    const own = head.includes('Accept') ? '' : `Sec-WebSocket-Accept: ${accept}\r\n`;
    // Without a listener, a client that breaks off a refused connection could raise an unhandled
    // error and end the run.
    stream.on('error', () => undefined);
    stream.write(`HTTP/1.1 ${head}\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n${own}\r\n`);
    // Every row would get a valid confirmation if the client sent anything, so a false result
    // comes from the refused upgrade.
    stream.once('data', () => stream.write(frame));
  });
  expect(await confirmAt(await listen(server))).toBe(isConfirmed);
  // A single entry shows that no redirect was followed and nothing was tried twice; the sorted
  // names show that no further headers were sent.
  expect(asked).toEqual([
    ['/app/connect', 'connection', 'host', 'sec-websocket-key', 'sec-websocket-version', 'upgrade'],
  ]);
});
