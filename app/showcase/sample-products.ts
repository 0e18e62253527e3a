/*
 * Makes products for the showcase from JSON: a complete default product, with the differences of
 * each sample laid over it.
 */
import type { JsonObject } from '../base/json.ts';
import { Product } from '../domain/product.ts';
import { ProductCondition } from '../domain/product-condition.ts';

const conditionJson = ({ key, label, englishLabel }: ProductCondition) => ({
  key,
  fa: label,
  en: englishLabel,
});

/**
 * Counts up per product made, so the samples below get ids 1 to 5 in the order they are written.
 */
let lastId = 0;

/** A simple product in stock, unless `json` says otherwise. */
export function sampleProduct(json: JsonObject = {}, condition?: ProductCondition): Product {
  // `json` is spread last, so it wins over the defaults and the condition. The merge is shallow:
  // `prices: {}` removes the default prices entirely, and `relay` has to repeat its currency
  // fields. Without a condition the spread adds no field.
  return new Product({
    id: ++lastId,
    type: 'simple',
    name: 'برد توسعه ESP32 DevKit',
    part_number: 'ESP32-WROOM-32E',
    sku: '10482',
    is_in_stock: true,
    prices: {
      currency_code: 'IRT',
      currency_minor_unit: 0,
      price: '900000',
      regular_price: '1000000',
    },
    ...(condition && { zelvora_condition: conditionJson(condition) }),
    ...json,
  });
}

export const sampleProducts = {
  board: sampleProduct({}, ProductCondition.original),
  sensor: sampleProduct(
    { name: 'ماژول سنسور دما و رطوبت DHT22', part_number: '', sku: '20331' },
    ProductCondition.highCopyChina,
  ),
  relay: sampleProduct({
    type: 'variable',
    name: 'ماژول رله با اپتوکوپلر',
    part_number: '',
    prices: {
      currency_code: 'IRT',
      currency_minor_unit: 0,
      price: '85000',
      regular_price: '95000',
      price_range: { min_amount: '85000', max_amount: '240000' },
    },
  }),
  soldOut: sampleProduct({ name: 'NE555 تایمر', part_number: 'NE555P', is_in_stock: false }),
  unpriced: sampleProduct({ name: 'منبع تغذیه', part_number: '', prices: {} }),
};
