import { objectList, objectMap, parseInteger, parseJson, textForm } from '../../base/json.ts';
import { CartLine } from '../../data/cart-line.ts';
import { Product } from '../../domain/product.ts';
import type { Preferences } from '../../platform/platform.ts';

// What phones kept before cart and favourites belonged to accounts. It is read, but no longer written.

const cartKey = 'cart';
const favoritesKey = 'favorites';

/** Lines that can't be read are left out. */
export function readFormerCart(preferences: Preferences): readonly CartLine[] {
  return objectList(parseJson(preferences.getString(cartKey) ?? '')).flatMap((line) => {
    const product = new Product(objectMap(line.product));
    const quantity = parseInteger(textForm(line.quantity)) ?? 0;
    return product.id >= 1 && quantity >= 1 ? [new CartLine(product, quantity)] : [];
  });
}

export async function removeFormerCart(preferences: Preferences): Promise<void> {
  if (preferences.has(cartKey)) await preferences.remove(cartKey);
}

export function readFormerFavorites(preferences: Preferences): Set<number> {
  const ids = (preferences.getStringList(favoritesKey) ?? []).map((text) => parseInteger(text));
  return new Set(ids.filter((id) => id !== undefined));
}
