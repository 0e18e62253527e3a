import { isJsonObject, type JsonObject, type JsonValue } from '../../app/base/json.ts';
import type { Answer } from './answer.ts';
import type { ShopRequest } from './shop-request.ts';

/**
 * `SAMPLE_SHOP=stranger` has the shop speak as another one may, wherever clients take more than one form: so tests find
 * out what an application knows only of the shop that was written beside it.
 */
export const isStranger = process.env.SAMPLE_SHOP === 'stranger';

/** Read as texts, too: nothing that has to be an integer, such as a revision. */
const counts = new Set(['quantity', 'next_page', 'offset', 'chunk_size', 'stock_quantity']);

export function asStranger({ path }: ShopRequest, answer: Answer): Answer {
  const isJson = answer.headers['content-type']?.startsWith('application/json') && !answer.stream;
  const route = /^\/(?:app-)?api(\/.*)$/.exec(path)?.[1];
  if (!isJson || route === undefined || answer.body.length === 0) return answer;
  const document = otherForm(JSON.parse(new TextDecoder().decode(answer.body)) as JsonValue);
  return { ...answer, body: Buffer.from(JSON.stringify(ofRoute(route, document))) };
}

function otherForm(value: JsonValue): JsonValue {
  if (Array.isArray(value)) return value.map(otherForm);
  if (!isJsonObject(value)) return value;
  const entries = Object.entries(value);
  if (entries.length === 0) return []; // as languages write it that have one type for lists and maps
  return Object.fromEntries(
    entries.map(([key, member]) => [
      key,
      counts.has(key) && typeof member === 'number' ? String(member) : otherForm(member ?? null),
    ]),
  );
}

function ofRoute(route: string, document: JsonValue): JsonValue {
  if (!isJsonObject(document)) return document;
  if (/^\/cart\b/.test(route)) return withoutRowIds(document);
  if (/^\/products\/[0-9]+$/.test(route) && !('item' in document)) return { item: document };
  if (route === '/products') {
    const { revision: _, ...listing } = document;
    return listing;
  }
  return document;
}

/** A row of the cart tells its id once, in its product. */
function withoutRowIds(document: JsonObject): JsonObject {
  const { items } = document;
  if (!Array.isArray(items)) return document;
  return {
    ...document,
    items: items.map((row) => {
      if (!isJsonObject(row) || !isJsonObject(row.product)) return row;
      const { id: _, ...rest } = row;
      return rest;
    }),
  };
}
