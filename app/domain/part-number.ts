import { type JsonObject, objectList, textForm } from '../base/json.ts';
import { plainText } from '../base/plain-text.ts';

const keys = ['part_number', 'mpn', 'manufacturer_part_number'];
/** Without joiners, spaces, hyphens and underscores. */
const attributeTitles = ['mpn', 'partnumber', 'manufacturerpartnumber', 'پارتنامبر', 'شمارهفنی'];

/** The maker's part number of a product, from its own field or from an attribute; empty when there is none. */
export function partNumberOf(json: JsonObject): string {
  for (const key of keys) {
    const value = json[key];
    if (typeof value === 'string' && value.trim() !== '') return value.trim();
  }
  for (const attribute of objectList(json.attributes)) {
    const title = textForm(attribute.taxonomy ?? attribute.slug ?? attribute.name)
      .toLowerCase()
      .replace(/^pa_/, '')
      .replace(/[-_ \u200c]/g, '');
    if (!attributeTitles.includes(title)) continue;
    const terms = objectList(attribute.terms);
    const term = terms[0]?.name;
    if (terms.length === 1 && typeof term === 'string') return plainText(term).trim();
  }
  return '';
}
