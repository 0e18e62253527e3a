/*
 * Matches the condition object that the shop sends against a fixed set of shared instances. `read`
 * goes through `values` and returns the instance itself, not a new object, so conditions can be
 * compared by identity. The private constructor keeps callers from adding to the set. A condition
 * with an unknown or contradicting text comes out as undefined.
 */
import { isJsonObject } from '../base/json.ts';

type Name = 'original' | 'copy' | 'highCopy' | 'refurbished' | 'china' | 'copyChina' | 'highCopyChina';

/** Condition in which a product is sold: original, copy, refurbished. */
export class ProductCondition {
  static readonly original = new ProductCondition('original', 'original', 'اصل', 'Original');
  static readonly copy = new ProductCondition('copy', 'copy', 'کپی', 'Copy');
  static readonly highCopy = new ProductCondition('highCopy', 'high_copy', 'های‌کپی', 'High Copy');
  static readonly refurbished = new ProductCondition(
    'refurbished',
    'refurbished',
    'بازسازی‌شده',
    'Refurbished',
  );
  static readonly china = new ProductCondition('china', 'china', 'نسخهٔ چین', 'China variant');
  static readonly copyChina = new ProductCondition(
    'copyChina',
    'copy_china',
    'کپی، نسخهٔ چین',
    'Copy · China variant',
  );
  static readonly highCopyChina = new ProductCondition(
    'highCopyChina',
    'high_copy_china',
    'های‌کپی، نسخهٔ چین',
    'High Copy · China variant',
  );

  /**
   * Has to stay below the instances, because static fields are initialised from top to bottom and
   * a list above them would hold undefined. An instance that is left out here can't be found by
   * `read`.
   */
  static readonly values: readonly ProductCondition[] = [
    ProductCondition.original,
    ProductCondition.copy,
    ProductCondition.highCopy,
    ProductCondition.refurbished,
    ProductCondition.china,
    ProductCondition.copyChina,
    ProductCondition.highCopyChina,
  ];

  readonly name: Name;
  /** The key in the shop's data. */
  readonly key: string;
  readonly label: string;
  readonly englishLabel: string;

  private constructor(name: Name, key: string, label: string, englishLabel: string) {
    this.name = name;
    this.key = key;
    this.label = label;
    this.englishLabel = englishLabel;
  }

  /** The known condition whose key and both labels the shop sent; a half-known one counts as none. */
  static read(value: unknown): ProductCondition | undefined {
    if (!isJsonObject(value)) return undefined;
    // Compares exactly, with no trimming or change of case: key `copy` with the right Persian
    // label but `copy` instead of `Copy` as the English one matches nothing.
    return ProductCondition.values.find(
      (condition) =>
        condition.key === value.key && condition.label === value.fa && condition.englishLabel === value.en,
    );
  }

  toString(): string {
    return `ProductCondition.${this.name}`;
  }
}
