/*
 * Limits a quantity to the stock or `mostPieces`, whichever is less; an undefined stock means
 * `mostPieces`.
 */
import { mostPieces } from '../../data/cart-line.ts';

export interface QuantityLimits {
  readonly min: number;
  readonly max: number;
}

export function quantityLimits(min: number, max: number | undefined): QuantityLimits {
  return { min, max: Math.min(max ?? mostPieces, mostPieces) };
}
