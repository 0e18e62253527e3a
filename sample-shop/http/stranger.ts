import { isJsonObject, type JsonObject, type JsonValue, objectMap } from '../../app/base/json.ts';
import type { Answer } from './answer.ts';

/**
 * `SAMPLE_SHOP=stranger` has the shop speak as another one may, wherever clients understand more than one form. So tests
 * find out what the application takes for granted only because this shop was written beside it.
 */
export const isStranger = process.env.SAMPLE_SHOP === 'stranger';

/** Where clients read a number also from its text: the places in the answers of some routes. */
const textNumbers: readonly (readonly [route: RegExp, place: RegExp])[] = [
  [/^\/auth\/(google|otp\/verify|register)$/, /\.profile\.id$/],
  [/^\/bootstrap$/, /\.carousels\[\]\.product_id$/],
  [
    /^\/(bootstrap|categories|products)\b/,
    /\.(id|parent_id|parent|count|stock_quantity|currency_minor_unit|slot)$/,
  ],
  [/^\/cart\b/, /\.quantity$/],
  [/^\/products\/[0-9]+\/models$/, /\.pagination\./],
  [/^\/links\/resolve$/, /\.id$/],
  [/^\/auth\/otp\/request$/, /\.retry_after$/],
  [/^\/account\/addresses$/, /^\.revision$/],
  [/^\/account\/favorites$/, /^\.items\[\]$/],
  [/^\/account\/messages\b/, /\.(id|next_before_id)$/],
  [/^\/account\/orders$/, /\.(product_id|variation_id|quantity)$/],
  [/^\/account\/recently-viewed$/, /\.product_id$/],
  [/^\/account\/requests$/, /\.next_page$/],
  [/^\/forms$/, /\.(max_bytes|max_items|min|max|step)$/],
  [/^\/uploads\b/, /\.(size|offset|chunk_size)$/],
];

/** The same answer in the other form. */
export function asStranger(path: string, answer: Answer): Answer {
  const isJson = answer.headers['content-type']?.startsWith('application/json') && !answer.stream;
  const route = /^\/(?:app-)?api(\/.*)$/.exec(path)?.[1];
  if (!isJson || route === undefined || answer.body.length === 0) return answer;
  const places = textNumbers.flatMap(([known, place]) => (known.test(route) ? [place] : []));
  const document = JSON.parse(new TextDecoder().decode(answer.body)) as JsonValue;
  return { ...answer, body: Buffer.from(JSON.stringify(ofRoute(route, otherForm(document, '', places)))) };
}

function otherForm(value: JsonValue, place: string, texts: readonly RegExp[]): JsonValue {
  if (Array.isArray(value)) return value.map((item) => otherForm(item, `${place}[]`, texts));
  if (!isJsonObject(value)) {
    return typeof value === 'number' && texts.some((text) => text.test(place)) ? String(value) : value;
  }
  const entries = Object.entries(value);
  if (entries.length === 0) return []; // as languages write it that have one type for lists and maps
  return Object.fromEntries(
    entries.map(([key, member]) => [key, otherForm(member ?? null, `${place}.${key}`, texts)]),
  );
}

function ofRoute(route: string, document: JsonValue): JsonValue {
  if (route === '/categories') return { items: document };
  if (!isJsonObject(document)) return document;
  if (/^\/cart\b/.test(route)) return withoutRowIds(document);
  if (/^\/products\/[0-9]+$/.test(route) && !('code' in document)) return { item: document };
  if (route !== '/products') return document;
  const { revision: _, ...listing } = document;
  if (listing.applied_filters) return listing;
  const pagination = objectMap(listing.pagination);
  return { ...listing, pagination: { ...pagination, total: String(pagination.total) } };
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
