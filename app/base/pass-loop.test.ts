import { expect, test } from 'vitest';
import { PassLoop } from './pass-loop.ts';

test('whoever asks gets a pass that begins after the asking, at whatever moment it comes', async () => {
  for (let moment = 0; moment < 12; moment++) {
    let asked = 0;
    let seen = 0;
    let running = 0;
    const loop = new PassLoop(async () => {
      seen = asked;
      expect(++running).toBe(1);
      await Promise.resolve();
      running--;
    });
    const ask = () => {
      asked++;
      return loop.request();
    };
    void ask();
    for (let turn = 0; turn < moment; turn++) await Promise.resolve();
    await ask();
    expect(seen).toBe(2);
  }
});

test('a failed pass is told to those who wait, and the next one runs', async () => {
  let passes = 0;
  const loop = new PassLoop(async () => {
    if (++passes === 1) throw new Error('first');
  });
  await expect(loop.request()).rejects.toThrow('first');
  await loop.join();
  expect(passes).toBe(2);
});
