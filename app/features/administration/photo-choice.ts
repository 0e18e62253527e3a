import { type JsonObject, objectMap } from '../../base/json.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';

/** Which photo of a product comes first, and in what order the others follow. */
export class PhotoChoice {
  readonly default: string | undefined;
  readonly order: readonly string[];

  private constructor(first: string | undefined, order: readonly string[]) {
    this.default = first;
    this.order = order;
  }

  static parse(value: unknown): PhotoChoice {
    const choice: JsonObject = objectMap(value);
    const { default: first, order } = choice;
    const valid =
      (first === null || typeof first === 'string') &&
      Array.isArray(order) &&
      order.length <= 250 &&
      order.every((photo) => typeof photo === 'string') &&
      new Set(order).size === order.length;
    if (!valid) throw new AuthFailure(502, 'پاسخ معتبر فروشگاه دریافت نشد.');
    return new PhotoChoice(first ?? undefined, order);
  }

  same(other: PhotoChoice): boolean {
    return (
      this.default === other.default &&
      this.order.length === other.order.length &&
      this.order.every((photo, at) => photo === other.order[at])
    );
  }
}
