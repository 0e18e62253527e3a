import { expect, test } from 'vitest';
import { type Deferred, deferred } from '../base/deferred.ts';
import { FakeClock, settle } from '../base/fake-clock.testing.ts';
import { AuthFailure } from './session/auth-failure.ts';
import { ShopReading } from './shop-reading.ts';

/** Shows what the shop says; the test answers. */
class Words extends ShopReading<string> {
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
  const words = new Words();
  void words.renew();
  await settle();
  for (let news = 0; news < 100; news++) void words.renew();
  await settle();
  expect(words.asked).toHaveLength(1);
  await words.answer(0, 'first');
  expect([words.shown, words.asked.length]).toEqual(['first', 2]);
  await words.answer(1, 'second');
  expect([words.shown, words.asked.length]).toEqual(['second', 2]);
});

test('only the shopper’s own question shows that it is under way, until there is something newer to see', async () => {
  const words = new Words();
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
  expect([words.shown, words.loading, isAnswered]).toEqual(['older', false, false]);
  void words.renew();
  await words.answer(2, 'newer');
  expect([words.shown, words.loading, isAnswered]).toEqual(['newer', false, true]);
});

test('who pulls every 5 s on a line that needs 6 sees answers, and never an older one after a newer', async () => {
  const clock = new FakeClock();
  const words = new Words();
  const seen: (string | undefined)[] = [];
  for (let pull = 0; pull < 5; pull++) {
    void words.load();
    clock.after(pull === 2 ? 12_000 : 6000, () => words.asked[pull]?.resolve(`answer ${pull}`));
    await clock.advance(5000);
    seen.push(words.shown);
  }
  expect(seen).toEqual([undefined, 'answer 0', 'answer 1', 'answer 1', 'answer 3']);
  await clock.advance(10_000);
  expect([words.shown, words.loading]).toEqual(['answer 4', false]);
});

test('a failure tells whether it heals by itself; it stays in sight until something has come', async () => {
  const words = new Words();
  void words.load();
  await words.answer(0, new AuthFailure(503, ''));
  expect([words.error, words.isCutOff, words.loading]).toEqual(['failed', true, false]);
  void words.heal();
  await settle();
  expect(words.error).toBe('failed');
  await words.answer(1, 'there');
  expect([words.error, words.isCutOff, words.shown]).toEqual([undefined, false, 'there']);
  void words.renew();
  await settle();
  await words.answer(2, new AuthFailure(403, ''));
  expect([words.error, words.isCutOff, words.shown]).toEqual(['failed', false, 'there']);
});

test('a moment’s trouble with what nobody has asked for is told only when it goes on', async () => {
  const words = new Words();
  void words.load();
  await words.answer(0, 'there');
  void words.renew();
  await settle();
  await words.answer(1, new AuthFailure(503, ''));
  expect([words.error, words.isCutOff]).toEqual([undefined, true]);
  const healing = words.heal();
  await settle();
  await words.answer(2, new AuthFailure(503, ''));
  await healing;
  expect([words.error, words.shown]).toEqual(['failed', 'there']);
});

test('what a newer question could not bring stays missing, although an older one is answered after it', async () => {
  const words = new Words();
  void words.load();
  void words.load();
  await words.answer(1, new AuthFailure(503, ''));
  await words.answer(0, 'older');
  expect([words.shown, words.isCutOff, words.loading]).toEqual(['older', true, false]);
});

test('an answer to another question, or for somebody who has left, is not shown', async () => {
  const words = new Words();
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
