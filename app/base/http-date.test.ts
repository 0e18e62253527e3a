import { expect, test } from 'vitest';
import { parseHttpDate } from './http-date.ts';

test.each([
  ['Mon, 05 Jan 2026 12:00:00 GMT', Date.UTC(2026, 0, 5, 12)],
  ['Sun, 05 Jan 2026 12:00:00 GMT', Date.UTC(2026, 0, 5, 12)],
  ['Tag, 05 Jan 2026 12:00:00 GMT', undefined],
  ['Mon, 30 Feb 2026 12:00:00 GMT', undefined],
  ['Mon, 05 Jan 2026 12:00:00 +0330', undefined],
  ['Mon, 5 Jan 2026 12:00:00 GMT', undefined],
  ['05 Jan 2026 12:00:00 GMT', undefined],
  ['2026-01-05', undefined],
  ['120', undefined],
  [undefined, undefined],
])('the date %s', (text, time) => {
  expect(parseHttpDate(text)).toBe(time);
});
