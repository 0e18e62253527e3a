/*
 * Checks the rules for codes, search and model names on plain products, without rendering. The
 * builders below make one family with id 1 and models that belong to it, and a hub reduced to the
 * two questions that the code asks. Each case then bends a single trait, such as the parent, the
 * code or the name.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../../base/json.ts';
import { Product } from '../../../domain/product.ts';
import { codeChoices, matchesSearch } from './code-choice.ts';
import { modelName } from './model-name.ts';
import { codesFor } from './product-codes.ts';

/**
 * `json` is spread last here and in `model`, so a case can override any default. `matched` is the
 * id of the model that a search found.
 */
const family = (json: JsonObject = {}, matched?: number) =>
  new Product({ id: 1, type: 'variable', name: 'رله', sku: 'R', ...json }, matched);
const model = (id: number, sku: string, json: JsonObject = {}) =>
  new Product({ id, parent_id: 1, type: 'variation', name: `رله - مدل ${id}`, sku, ...json });
/**
 * Answers the same for every product. Given models count as complete unless a case says otherwise,
 * which is how a half-loaded family is made.
 */
const hub = (models: readonly Product[] | undefined, isReady = models !== undefined) => ({
  modelsFor: () => models,
  modelsReady: () => isReady,
});

test('a product has the codes that are known of its models; the one that a search found comes first', () => {
  const listed = {
    model_codes: [
      { id: 11, sku: 'A' },
      { id: 12, sku: 'B' },
    ],
  };
  expect(codesFor(family(listed), hub(undefined))).toEqual(['R', 'A', 'B']);
  // 'B' belongs to the matched model 12 and moves to the front; the others keep their order.
  expect(codesFor(family(listed, 12), hub(undefined))).toEqual(['B', 'R', 'A']);
  // Models in the hub take the place of the listed codes, so 'A' and 'B' are gone.
  expect(codesFor(family(listed), hub([model(13, 'C')]))).toEqual(['R', 'C']);
  // This product is not variable: the hub's model is ignored, and its own code is trimmed.
  expect(codesFor(new Product({ id: 1, sku: ' S ' }), hub([model(13, 'C')]))).toEqual(['S']);
});

test('only models that can be told apart are offered; until all are there, the known codes too', () => {
  // Models 11 and 12 share the code 'A', and the later one wins. 13 has no code, 14 no name worth
  // showing and 15 another parent, so only 'A' and 'F' remain.
  const models = [
    model(11, 'A'),
    model(12, 'A'),
    model(13, ''),
    model(14, 'D', { name: ' - ' }),
    model(15, 'E', { parent_id: 9 }),
    model(16, 'F'),
  ];
  const ids = (state: ReturnType<typeof hub>) =>
    codeChoices(family(), state, ['R', 'A']).map((choice) => [choice.code, choice.model?.id]);
  expect(ids(hub(models))).toEqual([
    ['A', 12],
    ['F', 16],
  ]);
  // Before all models are there the known codes rule: 'A' already has its model, 'R' has none, and
  // 'F' is left out although its model has come.
  expect(ids(hub(models, false))).toEqual([
    ['R', undefined],
    ['A', 12],
  ]);
  expect(ids(hub(undefined))).toEqual([
    ['R', undefined],
    ['A', undefined],
  ]);
});

test.each([
  ['۱۰۲', true],
  ['١٠٢', true],
  ['esp', true],
  ['۲٫۵', true],
  [' مدل ', true],
  ['103', false],
  ['', true],
])('«%s» finds a model by its code, name or part number: %s', (search, isFound) => {
  // The searched text becomes 'esp-102 رله - مدل 11 lm2.5'. Persian and Arabic digits turn Latin
  // and '٫' turns into a point, so '۲٫۵' is found as '2.5' in the part number.
  const choice = { code: 'ESP-102', model: model(11, 'ESP-102', { part_number: 'LM2.5' }) };
  expect(matchesSearch(choice, search)).toBe(isFound);
});

test('a model is called by what sets it apart from its family', () => {
  // The prefix 'ESP32 Board - ' is cut off in any letter case. A rest of '--' is no title, so the
  // full name stays, as it does for a name without the prefix.
  const names = ['ESP32 Board - آبی', 'esp32 board - Blue', 'ESP32 Board - --', 'بردی دیگر'];
  const board = family({ name: 'ESP32 Board' });
  expect(names.map((name) => modelName(board, model(11, 'A', { name })))).toEqual([
    'آبی',
    'Blue',
    'ESP32 Board - --',
    'بردی دیگر',
  ]);
});
