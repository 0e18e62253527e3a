import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { plainJson, readOrderedJson, writeOrderedJson } from './ordered-json.ts';

test('members named like numbers stay where they were written', () => {
  const text = '{"9":{"b":1,"2":[{"7":null,"1":"x"}]},"1":true}';
  expect(writeOrderedJson(readOrderedJson(text))).toBe(text);
});

test('reads whatever JSON.parse reads, to the same value', () => {
  void fc.assert(
    fc.property(fc.json(), (text) => {
      expect(plainJson(readOrderedJson(text) ?? null)).toEqual(JSON.parse(text));
    }),
  );
  expect(readOrderedJson('{"a":1,}')).toBeUndefined();
});
