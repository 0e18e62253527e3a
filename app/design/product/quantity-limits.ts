export interface QuantityLimits {
  readonly min: number;
  readonly max: number;
}

/** The shop sells no more of a thing at once, whatever it has in stock. */
const mostOfAll = 999;

export function quantityLimits(min: number, max: number | undefined): QuantityLimits {
  return { min, max: Math.min(max ?? mostOfAll, mostOfAll) };
}
