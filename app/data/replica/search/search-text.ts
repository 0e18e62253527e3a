import { isJsonObject, textForm } from '../../../base/json.ts';
import { localText } from '../../../base/local-text.ts';
import type { Product } from '../../../domain/product.ts';

/** The one spelling of a text for searching, where 2/3 and 2٫3 are 2.3. */
export function searchText(text: string): string {
  return localText(text).replace(/([0-9])[/٫](?=[0-9])/g, '$1.');
}

/** Everything by which a product or model can be found, as the shop wrote it. */
export function searchableTexts(product: Product): readonly string[] {
  const texts = [product.name, product.sku, product.partNumber];
  for (const attribute of product.attributes) {
    if (typeof attribute.option === 'string') texts.push(attribute.option);
    if (!Array.isArray(attribute.terms)) continue;
    for (const term of attribute.terms) if (isJsonObject(term)) texts.push(textForm(term.name));
  }
  const { aliases } = product.json;
  if (Array.isArray(aliases)) texts.push(...aliases.filter((alias) => typeof alias === 'string'));
  return texts;
}

/** The same in one text, folded. */
export function searchableText(product: Product): string {
  return searchText(searchableTexts(product).join(' '));
}

/** The words of a query, each of which must occur. */
export function searchTokens(search: string): string[] {
  return searchText(search.trim())
    .split(/\s+/)
    .filter((token) => token !== '');
}

/** Finds a token that stands as a word of its own. */
export function wordPattern(token: string): RegExp {
  const escaped = token.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');
  return new RegExp(`(?:^|[^\\p{L}\\p{N}./])${escaped}(?=$|[^\\p{L}\\p{N}./])`, 'u');
}
