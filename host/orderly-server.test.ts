/*
 * Tests both sides of the server's limit on unfinished answers per connection, over real local
 * connections: flooding clients are cut off, while a client that merely asks again early is not.
 */
import { Agent, get } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { Crowd } from './crowd.testing.ts';
import { orderlyServer } from './orderly-server.ts';
import { listen } from './test-scene.testing.ts';

test('whoever asks on and on without reading is cut off, and others are still answered', async () => {
  let answers = 0;
  const port = await listen(
    orderlyServer((_, response) => {
      answers++;
      response.end('x'.repeat(50_000));
    }),
  );
  using crowd = new Crowd(port);
  await expect.poll(() => crowd.visits).toBeGreaterThan(100);
  // The server lets two answers be open on a connection, so 150 visits may cause at most 300. The
  // crowd is still there during the fetch below, since it is disposed of only when the test ends.
  expect(answers).toBeLessThanOrEqual(crowd.visits * 2);
  expect(await (await fetch(`http://127.0.0.1:${port}`)).text()).toHaveLength(50_000);
});

test('one connection serves many questions, also when an answer ends later than it has arrived', async () => {
  const connections = new Set<unknown>();
  const port = await listen(
    orderlyServer(({ socket }, response) => {
      connections.add(socket);
      response.setHeader('Content-Length', 5);
      // These five bytes fill the announced length, so the client may ask again before the server
      // ends the answer 2 ms later. Two are then open, which must still pass.
      response.write('whole');
      setTimeout(() => response.end(), 2);
    }),
  );
  const agent = new Agent({ keepAlive: true, maxSockets: 1 });
  const ask = () =>
    new Promise<string>((resolve, reject) => {
      get({ host: '127.0.0.1', port, agent }, (answer) => {
        buffer(answer).then((bytes) => resolve(bytes.toString()), reject);
      }).on('error', reject);
    });
  expect(await Promise.all(Array.from({ length: 20 }, ask))).toEqual(Array(20).fill('whole'));
  expect(connections.size).toBe(1);
  agent.destroy();
});
