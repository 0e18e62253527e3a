/*
 * Tests the product endpoints over HTTP against a shop of 400 products, started anew for each
 * test. The listing tests check filters, search and completeness, some by walking through all
 * pages. The others change the catalog directly and then check what clients notice: entity tags,
 * revisions, status codes and events.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { JsonObject } from '../../app/base/json.ts';
import { type SampleShop, startSampleShop } from '../server.ts';
import { ask } from '../test-client.testing.ts';

let shop: SampleShop;
beforeEach(async () => {
  shop = await startSampleShop({ products: 400 });
});
afterEach(() => shop.close());

type Row = JsonObject & { id: number };

/**
 * Asks for pages from 1 on until has_more is false, and keeps the rows in the order served. The
 * total comes from the last page. Nothing else ends the loop, so a has_more that stayed true would
 * run into the test's timeout.
 */
async function wholeListing(query: string): Promise<{ rows: Row[]; total: unknown }> {
  const rows: Row[] = [];
  for (let page = 1; ; page++) {
    const { json } = await ask(shop, `/app-api/products?page=${page}&per_page=24&${query}`);
    const { has_more: more, total } = json.pagination as JsonObject;
    rows.push(...(json.items as Row[]));
    if (!more) return { rows, total };
  }
}

describe('listings', () => {
  it.each([
    'orderby=explore',
    'orderby=title&order=asc',
    'orderby=price&order=asc',
    'search=%D8%B3%D9%86%D8%B3%D9%88%D8%B1',
  ])('give every product once: %s', async (query) => {
    const { rows, total } = await wholeListing(query);
    // Both checks are needed: ids 1, 1, 2 with a total of 3 have the right length but only two
    // different products.
    expect(new Set(rows.map(({ id }) => id)).size).toBe(total);
    expect(rows).toHaveLength(total as number);
  });

  it('hold only what passes the filters, and say which they were', async () => {
    const { rows } = await wholeListing('has_images=1&has_pinout=1&min_price=50000&max_price=300000');
    // Without this, an empty listing would pass the loop below with nothing checked.
    expect(rows.length).toBeGreaterThan(20);
    for (const row of rows) {
      const { price, price_range: range } = row.prices as JsonObject;
      expect(row).toMatchObject({ has_images: true, has_pinout: true, is_in_stock: true });
      expect(Number(price)).toBeLessThanOrEqual(300_000);
      // A family fits when its prices overlap the wanted range. One with price 40000 and
      // max_amount 60000 passes a minimum of 50000, although its price lies below it.
      expect(Number(range ? (range as JsonObject).max_amount : price)).toBeGreaterThanOrEqual(50_000);
    }
    const { json } = await ask(shop, '/app-api/products?has_images=1&max_price=90000');
    expect(json.applied_filters).toEqual({ has_images: '1', max_price: '90000' });
  });

  it('find a family by the code of one model, and name that model', async () => {
    const family = shop.shop.catalog.product(shop.examples.variable);
    // Takes the second model, so an answer that simply named the first one would fail.
    const model = family?.models[1];
    const { json } = await ask(shop, `/app-api/products?search=${model?.sku}`);
    expect(json.items).toMatchObject([{ id: family?.id, matched_variation_id: model?.id }]);
  });

  it('refuse what they cannot serve exactly', async () => {
    // Each query breaks one rule: a flag value, the order of the price bounds, the sort key, the
    // page size or the page number. Any status from 400 up passes.
    for (const query of [
      'has_images=2',
      'min_price=9&max_price=5',
      'orderby=colour',
      'per_page=50',
      'page=0',
    ])
      expect((await ask(shop, `/app-api/products?${query}`)).status).toBeGreaterThanOrEqual(400);
  });
});

describe('revisions and entity tags', () => {
  it('stay while nothing changes, under both prefixes, and change with a price', async () => {
    const path = '/products?page=2&orderby=price';
    const first = await ask(shop, `/app-api${path}`);
    const tag = String(first.headers.etag);
    // The tag came from the other prefix, so a 304 here shows that both prefixes produce the same
    // one.
    const again = await ask(shop, `/api${path}`, { headers: { 'if-none-match': tag } });
    expect([again.status, again.body.length]).toEqual([304, 0]);

    shop.shop.catalog.change(shop.examples.ordinary, { price: 61_000 });
    const changed = await ask(shop, `/app-api${path}`, { headers: { 'if-none-match': tag } });
    expect(changed.status).toBe(200);
    expect(changed.json.revision).not.toBe(first.json.revision);
  });

  it('refuse models of a catalog that is no longer the present one', async () => {
    const path = `/app-api/products/${shop.examples.manyModels}/models`;
    const { json } = await ask(shop, `${path}?page=3`);
    expect(json).toMatchObject({
      pagination: { total: 49, total_pages: 3 },
      revision: shop.shop.catalog.revision,
    });
    // The 49 models fill two pages of 24 and leave one for the third.
    expect(json.items).toHaveLength(1);
    // Gives the catalog another revision, so the one from the earlier answer is out of date.
    shop.shop.catalog.touch();
    expect((await ask(shop, `${path}?revision=${json.revision}`)).status).toBe(409);
  });

  it('forget a removed product and tell of it', async () => {
    const id = shop.examples.soldOut;
    // Taken before the removal, so the list below holds only what came after it, and must be
    // exactly one event.
    const cursor = shop.shop.events.cursor;
    shop.shop.catalog.remove(id);
    expect((await ask(shop, `/app-api/products/${id}`)).status).toBe(404);
    expect(shop.shop.events.after(cursor)).toMatchObject([
      { kind: 'product.deleted', data: { product_id: id } },
    ]);
  });
});
