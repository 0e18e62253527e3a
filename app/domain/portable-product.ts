import { isInteger } from '../base/json.ts';
import type { Product } from './product.ts';

/** Characters that steer a text or hide in it; the zero-width non-joiner belongs to Persian and stays. */
const unsafe = /[\x00-\x1f\x7f-\x9f\u061c\u200b\u200e\u200f\u2028-\u202e\u2066-\u2069\ufeff]/g;
const highestId = 999_999_999_999;
const longestCode = 128;
const longestName = 512;

/** A product or model as one phone tells another about it. */
export class PortableProduct {
  readonly id: number;
  /** May be empty. */
  readonly code: string;
  readonly name: string;

  constructor(id: number, code: string, name: string) {
    this.id = id;
    this.code = code;
    this.name = name;
  }

  static readonly fromProduct = (product: Product): PortableProduct =>
    new PortableProduct(product.id, plain(product.sku), plain(product.name));

  get valid(): boolean {
    const { id, code, name } = this;
    return (
      isInteger(id) &&
      id >= 1 &&
      id <= highestId &&
      code.length <= longestCode &&
      name.length >= 1 &&
      name.length <= longestName &&
      code === plain(code) &&
      name === plain(name)
    );
  }
}

function plain(text: string): string {
  return text.replace(unsafe, ' ').replace(/\s+/g, ' ').trim();
}
