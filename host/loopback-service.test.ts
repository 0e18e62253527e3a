/*
 * Floods one connection of a loopback server with requests and checks that the page is asked at
 * most once, then that a fresh connection is judged as usual.
 */
import { connect } from 'node:net';
import { expect, test } from 'vitest';
import { atEnd, start } from './test-scene.testing.ts';

const request = 'GET / HTTP/1.1\r\nHost: 127.0.0.1\r\n\r\n';

test('whoever asks on and on without waiting for an answer is judged once', async () => {
  const { platform } = start();
  let judged = 0;
  const { port } = await platform.loopback.listen((guest) => {
    judged++;
    guest.refuse();
  });
  const ask = async (text: string) => {
    const socket = connect(port, '127.0.0.1').on('error', () => undefined); // cut off in the middle of a word
    atEnd(() => socket.destroy());
    socket.write(text);
    // Unread data would hold back the end of the socket, and with it 'close'.
    socket.resume();
    await new Promise((resolve) => socket.on('close', resolve));
  };
  await ask(request.repeat(50_000));
  const afterFlood = judged;
  await ask(request);
  expect([afterFlood <= 1, judged - afterFlood]).toEqual([true, 1]);
});
