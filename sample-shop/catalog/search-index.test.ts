/*
 * Checks the ranking of one index, shared by the cases and built over generated products, with
 * spaced codes, other letter forms, synonyms and misspellings.
 */
import { expect, it } from 'vitest';
import { makeProducts } from './make-products.ts';
import { SearchIndex } from './search-index.ts';

const index = new SearchIndex(makeProducts('shop', 2000));

it.each([
  ['سنسور دما', ['DHT22', 'DS18B20', 'DHT11']],
  ['حسگر دما', ['DHT22', 'DS18B20', 'DHT11']],
  ['esp32', ['ESP32-DEVKIT-V1', 'ESP32-CAM']],
  ['esp 32', ['ESP32-DEVKIT-V1', 'ESP32-CAM']],
  ['ardiuno', ['UNO-R3']],
  ['آردوينو', ['UNO-R3']],
  ['wroom32', ['ESP32-DEVKIT-V1']],
  ['dht 22', ['DHT22']],
  ['سنسور DHT-22', ['DHT22']],
  ['hc sr 04', ['HC-SR04']],
  ['آی سی تایمر', ['NE555P']],
  ['آی‌سی تایمر', ['NE555P']],
  ['رله ۵ ولت', ['RELAY-5V']],
  ['رله 5 ولت', ['RELAY-5V']],
  ['LM358', ['LM358P']],
  ['باطری لیتیوم', ['18650-2600']],
  ['سنسورهای فاصله', ['GP2Y0A21']],
])('"%s" finds the right things first', (text, parts) => {
  const found = index.search(text).map((product) => product.article.part);
  // Order counts, but only as far as the listed parts go: more finds may follow them without
  // failing the case.
  expect(found.slice(0, parts.length)).toEqual(parts);
});

it('finds nothing for words that the shop does not know, or that no single product holds', () => {
  expect(index.search('xyzzy')).toEqual([]);
  expect(index.search('هویه esp32')).toEqual([]);
  // Blanks leave no query words, so no scores are ever gathered and the result is empty.
  expect(index.search('  ')).toEqual([]);
});
