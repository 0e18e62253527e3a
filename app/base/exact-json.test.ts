import { expect, test } from 'vitest';
import { parseExactJson } from './exact-json.ts';

test('a number with a fraction is no whole number, whatever the fraction is', () => {
  expect(parseExactJson('{"a":[5,-5,5.0,5e0,0.5],"b":"5.0"}')).toEqual({
    a: [5, -5, '5.0', '5e0', 0.5],
    b: '5.0',
  });
  expect(parseExactJson('{"a":5.}')).toBeUndefined();
});
