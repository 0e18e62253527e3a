/*
 * Pins down who hears a notice when listeners change during it, when a value counts as changed,
 * and how a serial chain goes on after a failure.
 */
import { expect, test } from 'vitest';
import { ChangeNotifier, ValueNotifier } from './change-notifier.ts';
import { SerialChain } from './serial-chain.ts';

test('a listener that was removed during the notice is not told; one added hears the next', () => {
  const notifier = new ChangeNotifier();
  const heard: string[] = [];
  const second = () => heard.push('second');
  const added = () => heard.push('added');
  notifier.addListener(() => {
    heard.push('first');
    notifier.removeListener(second);
    notifier.addListener(added);
  });
  notifier.addListener(second);
  notifier.notifyListeners();
  // The loop walks the list as it was at the start, so `added` is missed, while the `includes`
  // check skips `second`.
  expect(heard).toEqual(['first']);
  notifier.notifyListeners();
  expect(heard).toEqual(['first', 'first', 'added']);
});

test('an equal value makes no notice', () => {
  const value = new ValueNotifier(1);
  let notices = 0;
  value.addListener(() => notices++);
  // Setting 1 over 1 stops at `Object.is`; only the 2 is told.
  value.value = 1;
  value.value = 2;
  expect(notices).toBe(1);
});

test('a failed step does not keep the next one from running', async () => {
  const chain = new SerialChain();
  const failed = chain.run(() => Promise.reject(new Error('disk')));
  const next = chain.run(() => 'done');
  await expect(failed).rejects.toThrow('disk');
  await expect(next).resolves.toBe('done');
});
