import { type JsonObject, objectList, textForm } from '../base/json.ts';
import { plainText } from '../base/plain-text.ts';

const keys = ['part_number', 'mpn', 'manufacturer_part_number'];
const attributeTitles = ['mpn', 'part number', 'manufacturer part number', 'پارت‌نامبر', 'شماره فنی'].map(
  joined,
);

/** The maker's part number of a product, from its own field or from an attribute; empty when there is none. */
export function partNumberOf(json: JsonObject): string {
  for (const key of keys) {
    const value = json[key];
    if (typeof value === 'string' && value.trim() !== '') return value.trim();
  }
  for (const attribute of objectList(json.attributes)) {
    const title = textForm(attribute.taxonomy ?? attribute.slug ?? attribute.name).toLowerCase();
    if (!attributeTitles.includes(joined(title.replace(/^pa_/, '')))) continue;
    const terms = objectList(attribute.terms);
    const term = terms[0]?.name;
    if (terms.length === 1 && typeof term === 'string') return plainText(term).trim();
  }
  return '';
}

/** Titles are written with spaces, hyphens, underscores or joiners between their words, or with nothing. */
function joined(title: string): string {
  return title.replace(/[-_ \u200c]/g, '');
}
