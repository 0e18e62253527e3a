import { expect, test } from 'vitest';
import { HostError } from '../platform/platform.ts';
import { ConnectionError, FormatError } from './errors.ts';
import { describeFailure, logFailures } from './failure-log.ts';

const secret = 'token-1234';

function broken(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    return error;
  }
}

test.each<[unknown, string]>([
  [new FormatError('Response exceeded its size limit'), 'FormatError: Response exceeded its size limit'],
  [new HostError('no_space', secret), 'HostError: no_space'],
  [new HostError(`bad ${secret}`), 'HostError'],
  [
    new ConnectionError(`Refused ${secret}`, { url: `https://shop.example/?key=${secret}` }),
    'ConnectionError',
  ],
  [broken(secret), 'SyntaxError'],
  [new Error(`${secret}\n    at ${secret}`), 'Error'],
  [secret, 'Failure without an error: string'],
])('%s is logged without what it quotes', (error, title) => {
  const [first, ...frames] = describeFailure(error).split('\n');
  expect(first).toBe(title);
  expect(frames.join()).not.toContain(secret);
  if (error instanceof Error) expect(frames[0]).toContain('failure-log.test.ts');
});

test('nothing is written by the browser itself', () => {
  const page = new EventTarget();
  const lines: string[] = [];
  logFailures(page, (line) => lines.push(line));
  const rejection = Object.assign(new Event('unhandledrejection', { cancelable: true }), { reason: secret });
  const failure = Object.assign(new Event('error', { cancelable: true }), { error: new TypeError(secret) });
  for (const event of [rejection, failure, new Event('error')]) page.dispatchEvent(event);
  expect(lines.map((line) => line.split('\n')[0])).toEqual(['Failure without an error: string', 'TypeError']);
  expect([rejection.defaultPrevented, failure.defaultPrevented]).toEqual([true, true]);
});
