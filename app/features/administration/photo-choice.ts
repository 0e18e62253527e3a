import { objectMap } from '../../base/json.ts';
import { sameItems } from '../../base/same-items.ts';
import { adminFailure } from './admin-failure.ts';

/** As many photos as a product may have, and an order may name. */
export const mostPhotos = 250;

/** Which photo of a product comes first, and in what order the others follow. */
export class PhotoChoice {
  /** Nothing leaves the choice to the shop. */
  readonly default: string | undefined;
  readonly order: readonly string[];

  constructor(first: string | undefined, order: readonly string[]) {
    this.default = first;
    this.order = Object.freeze([...order]);
  }

  static parse(value: unknown): PhotoChoice {
    const { default: first, order } = objectMap(value);
    const valid =
      (first === null || typeof first === 'string') &&
      Array.isArray(order) &&
      order.length <= mostPhotos &&
      order.every((photo) => typeof photo === 'string') &&
      new Set(order).size === order.length;
    if (!valid) throw adminFailure(502);
    return new PhotoChoice(first ?? undefined, order);
  }

  same(other: PhotoChoice): boolean {
    return this.default === other.default && sameItems(this.order, other.order);
  }
}
