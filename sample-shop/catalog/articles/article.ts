import { persianDigits } from '../../../app/base/digits.ts';

/** One line of the shop's stock list, before it has an id, a stock and a history. */
export interface Article {
  /** Slug of the lowest category that it stands in. */
  readonly category: string;
  /** Persian, without the part number that follows it. */
  readonly name: string;
  /** Latin; may be empty. */
  readonly part: string;
  /** Toman. */
  readonly price: number;
  /** 0 to 100: how well it sells. */
  readonly fame: number;
  /** What its pictures show (see `media/look.ts`). */
  readonly look: string;
  readonly specs: readonly Spec[];
  /** Other words that shoppers type for it. */
  readonly aliases: readonly string[];
  /** Names of a sample program and of a pinout, when it has them. */
  readonly code?: string;
  readonly pinout?: string;
  readonly files?: boolean;
  /** What its models differ in; only with models. */
  readonly choice?: string;
  readonly models?: readonly ArticleModel[];
}

export type Spec = readonly [label: string, value: string];

export interface ArticleModel {
  readonly option: string;
  readonly price: number;
  readonly look: string;
  /** Key of an item condition ("copy"). */
  readonly condition?: string;
}

/** A number as a Persian reader writes it: ۴٫۷ */
export function fa(value: number | string): string {
  return persianDigits(String(value).replace('.', '٫'));
}
