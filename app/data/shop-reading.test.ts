import { expect, test } from 'vitest';
import { type Deferred, deferred } from '../base/deferred.ts';
import { FakeClock, settle } from '../base/fake-clock.testing.ts';
import { AuthFailure } from './session/auth-failure.ts';
import { ShopReading } from './shop-reading.ts';

/** Shows what the shop says; the test answers. */
class Words extends ShopReading<string> {
  declare readonly clock: FakeClock;
  isWanted = true;
  shown: string | undefined;
  readonly asked: Deferred<string>[] = [];

  protected override ask(): Promise<string> {
    const answer = deferred<string>();
    this.asked.push(answer);
    return answer.promise;
  }

  protected override take(answer: string): void {
    this.shown = answer;
  }

  protected override explain(): string {
    return 'failed';
  }

  async answer(at: number, text: string | Error): Promise<void> {
    if (text instanceof Error) this.asked[at]?.reject(text);
    else this.asked[at]?.resolve(text);
    await settle();
  }

  anew(): Promise<void> {
    this.startOver();
    return this.load();
  }
}

test('news during a reading ask for exactly one more, and the answer on its way is shown', async () => {
  const words = new Words(new FakeClock());
  void words.renew();
  await settle();
  for (let news = 0; news < 100; news++) void words.renew();
  await settle();
  expect(words.asked).toHaveLength(1);
  await words.answer(0, 'first');
  expect(words.shown).toBe('first');
  await words.clock.advance(500);
  expect(words.asked).toHaveLength(2);
  await words.answer(1, 'second');
  expect(words.shown).toBe('second');
  expect(words.asked).toHaveLength(2);
});

test('in a storm of news readings take a breath, which the shopper need not wait for', async () => {
  const clock = new FakeClock();
  const words = new Words(clock);
  const news = clock.every(100, () => void words.renew());
  const answers = clock.every(100, () => words.asked.at(-1)?.resolve('news'));
  await clock.advance(10_000);
  expect(words.asked.length).toBeGreaterThan(4);
  expect(words.asked.length).toBeLessThan(10);
  const before = words.asked.length;
  void words.load();
  await clock.advance(100);
  expect(words.asked.length).toBe(before + 1);
  news.cancel();
  answers.cancel();
});

test('only the shopper’s own question shows that it is under way, and ends with the answer to it', async () => {
  const words = new Words(new FakeClock());
  expect(words.loading).toBe(true); // as long as nothing has come at all
  void words.renew();
  await settle();
  await words.answer(0, 'first');
  void words.renew();
  await settle();
  expect(words.loading).toBe(false);
  let isAnswered = false;
  void words.load().then(() => {
    isAnswered = true;
  });
  await words.answer(1, 'older');
  expect([words.shown, words.loading, isAnswered]).toEqual(['older', true, false]);
  void words.renew();
  await words.answer(2, 'newer');
  expect([words.shown, words.loading, isAnswered]).toEqual(['newer', false, true]);
});

test('who asks again has an answer at once, although the question before still hangs', async () => {
  const words = new Words(new FakeClock());
  let ended = 0;
  void words.load().then(() => ended++);
  await words.clock.advance(2000);
  void words.load().then(() => ended++);
  expect(words.asked).toHaveLength(1); // that answer may just take its time
  await words.clock.advance(8000);
  void words.load().then(() => ended++);
  await words.answer(1, 'there');
  expect([words.shown, words.loading, words.asked.length, ended]).toEqual(['there', false, 2, 3]);
  await words.answer(0, 'late');
  expect(words.shown).toBe('there');
});

test('a failure tells whether it heals by itself; it stays in sight until something has come', async () => {
  const clock = new FakeClock();
  const words = new Words(clock);
  void words.load();
  await words.answer(0, new AuthFailure(503, ''));
  expect([words.error, words.isCutOff, words.loading]).toEqual(['failed', true, false]);
  void words.heal();
  await settle();
  expect(words.error).toBe('failed');
  await words.answer(1, 'there');
  expect([words.error, words.isCutOff, words.shown]).toEqual([undefined, false, 'there']);
  await clock.advance(5000);
  void words.renew();
  await settle();
  await words.answer(2, new AuthFailure(403, ''));
  expect([words.error, words.isCutOff, words.shown]).toEqual(['failed', false, 'there']);
});

test('a moment’s trouble with what nobody has asked for is told only when it goes on', async () => {
  const words = new Words(new FakeClock());
  void words.load();
  await words.answer(0, 'there');
  void words.renew();
  await settle();
  await words.answer(1, new AuthFailure(503, ''));
  expect([words.error, words.isCutOff]).toEqual([undefined, true]);
  const healing = words.heal();
  await words.clock.advance(500);
  await words.answer(2, new AuthFailure(503, ''));
  await healing;
  expect([words.error, words.shown]).toEqual(['failed', 'there']);
});

test('an answer to another question, or for somebody who has left, is not shown', async () => {
  const words = new Words(new FakeClock());
  void words.load();
  await settle();
  void words.anew();
  await settle();
  await words.answer(1, 'new question');
  await words.answer(0, 'old question');
  expect([words.shown, words.loading]).toEqual(['new question', false]);
  const last = words.load();
  await settle();
  words.isWanted = false;
  await words.answer(2, 'for nobody');
  await last;
  await words.load();
  expect([words.shown, words.asked.length]).toEqual(['new question', 3]);
});
