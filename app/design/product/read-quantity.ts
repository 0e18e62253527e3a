import { latinDigits } from '../../base/digits.ts';
import { parseInteger } from '../../base/json.ts';
import type { QuantityLimits } from './quantity-limits.ts';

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
