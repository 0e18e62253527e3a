import { latinDigits } from '../../base/digits.ts';
import { parseInteger } from '../../base/json.ts';

export interface QuantityLimits {
  readonly min: number;
  readonly max: number;
}

/** The shop sells no more of a thing at once, whatever it has in stock. */
const mostOfAll = 999;

export function quantityLimits(min: number, max: number | undefined): QuantityLimits {
  return { min, max: Math.min(max ?? mostOfAll, mostOfAll) };
}

/** A typed quantity, in any digits, or what to say about it. */
export function readQuantity(
  text: string,
  { min, max }: QuantityLimits,
): { readonly quantity: number } | { readonly error: string } {
  const quantity = parseInteger(latinDigits(text));
  if (quantity === undefined) return { error: 'تعداد را وارد کنید.' };
  if (quantity < min || quantity > max) return { error: `تعداد باید بین ${min} و ${max} باشد.` };
  return { quantity };
}
