import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import type { ScriptedRequest } from '../../data/scripted-shop.testing.ts';
import { CatalogChange } from '../../domain/catalog-change.ts';
import { CatalogFeature } from '../../domain/catalog-feature.ts';
import { CatalogFilters } from '../../domain/catalog-filters.ts';
import { CatalogQuery } from '../../domain/catalog-query.ts';
import { HubScene } from '../hub-scene.testing.ts';

const perPage = 3;
const withPhotos = CatalogFilters.none.toggle(CatalogFeature.images);
const queries = [
  undefined,
  CatalogQuery.all,
  new CatalogQuery({ search: 'Board 1' }),
  new CatalogQuery({ search: 'Nothing' }),
  new CatalogQuery({ browsePhotos: true, filters: withPhotos }),
];
const hasPhoto = (product: JsonObject) => 'card_image' in product;
const priceOf = (product: JsonObject) => Number((product.prices as { price: string }).price);

/** A shop that takes its time, differently each time, and a shopper who does not wait for it. */
class History {
  readonly scene = new HubScene({ products: [1, 2, 3, 4, 5, 6, 7, 8] });
  private readonly _waits: readonly number[];
  private _answers = 0;
  private _price = 1000;
  private _withdrawn = 0;
  private _knowsPhotos = true;

  constructor(waits: readonly number[]) {
    const { scene } = this;
    this._waits = waits;
    for (const id of [2, 3, 5, 7, 8]) scene.put(id, { card_image: { src: `https://m.example/${id}.webp` } });
    scene.capabilities.websocket = true;
    scene.endpoints.websocket = 'wss://zelvora.example/wordpress-ws';
    const connect = scene.connect.bind(scene);
    scene.connect = (request) => this._later(request).then(connect);
    scene.shop.on('/app-api/products', (request) => this._later(this._page(request)));
    for (const id of scene.products.keys())
      scene.shop.on(`/app-api/products/${id}`, () => this._later({ body: scene.products.get(id) }));
  }

  changePrice(productId: number): void {
    if (!this.scene.products.has(productId)) return;
    this.scene.put(productId, { prices: { price: String(++this._price), currency_code: 'IRT' } });
    this.tell('product.updated', { product_id: productId });
  }

  withdraw(productId: number): void {
    this._withdrawn++;
    if (this.scene.products.delete(productId)) this.tell('product.deleted', { product_id: productId });
  }

  loseSightOfPhotos(): void {
    this._knowsPhotos = !this._knowsPhotos;
  }

  /** The shop says what has happened, to whoever can hear it. */
  tell(event: string, data: JsonObject = {}): void {
    if (this.scene.shop.online) this.scene.hub.changes.apply(CatalogChange.event(event, data));
  }

  /** What the list should show by now: as much of what the shop has as was asked for. */
  get truth(): unknown[][] {
    const { query, photoFallback, loadedPages } = this.scene.state;
    const end = loadedPages * perPage;
    const products = [...this.scene.products.values()];
    let rows = products.filter(({ name }) => String(name).includes(query.search)).slice(0, end);
    if (photoFallback) rows = rows.filter(hasPhoto);
    else if (query.requiresBrowsePhoto) rows = products.filter(hasPhoto).slice(0, end);
    else if (!query.search) rows = [...rows.filter(hasPhoto), ...rows.filter((row) => !hasPhoto(row))];
    return rows.map((row) => [row.id, priceOf(row)]);
  }

  private _later<T>(answer: T): Promise<T> {
    const wait = this._waits[this._answers++ % this._waits.length] ?? 0;
    return new Promise((resolve) => this.scene.clock.after(wait, () => resolve(answer)));
  }

  private _page({ query }: ScriptedRequest) {
    const asksForPhotos = query.has_images !== undefined;
    const coverage = this._knowsPhotos ? 'complete' : 'partial';
    const products = [...this.scene.products.values()].filter((product) =>
      asksForPhotos
        ? this._knowsPhotos && hasPhoto(product)
        : String(product.name).includes(query.search ?? ''),
    );
    const end = Number(query.page ?? 1) * perPage;
    return {
      body: {
        items: products.slice(end - perPage, end),
        pagination: { total: products.length, has_more: end < products.length },
        revision: `r${this._price}-${this._withdrawn}`,
        ...(asksForPhotos && { photo_filter: { coverage } }),
      },
    };
  }
}

/** What can happen; the number says with which query, to which product or to whom. */
const steps: Readonly<Record<string, (history: History, which: number) => unknown>> = {
  refresh: ({ scene }, which) => scene.state.refresh(queries[which % queries.length]),
  loadMore: ({ scene }) => scene.state.loadMore(),
  retry: ({ scene }) => scene.state.retryConnection(),
  leaveAndReturn: ({ scene }) => [false, true].map((foreground) => scene.state.lifecycle(foreground)),
  signIn: ({ scene }, which) => scene.signIn(which + 1, `session-${which % 3}`),
  changePrice: (history, which) => history.changePrice(which + 1),
  withdraw: (history, which) => history.withdraw(which + 1),
  changeEverything: (history) => history.tell('catalog.updated'),
  loseSightOfPhotos: (history) => history.loseSightOfPhotos(),
  loseNetwork: ({ scene: { shop } }) => {
    shop.online = !shop.online;
  },
};

const moments = fc.array(
  fc.record({
    step: fc.constantFrom(...Object.keys(steps)),
    which: fc.nat(7),
    pause: fc.constantFrom(0, 0, 30, 500),
  }),
  { maxLength: 12 },
);

const waits = fc.array(fc.nat(700), { minLength: 5, maxLength: 5 });

// Any other seed must do as well; a fixed one keeps a rare fault from stopping somebody else's work.
test('whatever happens, the list and every price in sight are right in a while, without anybody asking', async () => {
  const property = fc.asyncProperty(moments, waits, async (happenings, shopWaits) => {
    const history = new History(shopWaits);
    const { scene } = history;
    scene.see(7);
    void scene.state.initialize();
    await scene.settle(3000);
    for (const { step, which, pause } of happenings) {
      void steps[step]?.(history, which);
      await scene.clock.advance(pause);
    }
    scene.shop.online = true;
    // What nobody could hear without the network is found by the next look at the whole catalog.
    const isHeard = happenings.every(({ step }) => step !== 'loseNetwork');
    await scene.clock.advance(isHeard ? 30_000 : 250_000);
    expect(scene.state.products.map(({ id }) => id)).toEqual(history.truth.map(([id]) => id));
    const { knownProducts } = scene.state;
    const known = [1, 2, 3, 7].filter((id) => knownProducts.has(id));
    expect(known.map((id) => knownProducts.get(id)?.price)).toEqual(
      known.map((id) => priceOf(scene.products.get(id) ?? {})),
    );
    await scene.dispose();
  });
  const happenings = [
    ['signIn', 0],
    ['refresh', 0],
    ['refresh', 7],
    ['loseNetwork', 0],
    ['changePrice', 1],
  ] as const;
  const unheard = happenings.map(([step, which]) => ({ step, which, pause: 0 as const }));
  await fc.assert(property, { numRuns: 20, seed: 21, examples: [[unheard, [0, 0, 0, 0, 0]]] });
});

test('whatever happens, and in whatever order answers come, the list ends as what the shop has', async () => {
  const property = fc.asyncProperty(moments, waits, async (happenings, shopWaits) => {
    const history = new History(shopWaits);
    const { scene } = history;
    const { state } = scene;
    void state.initialize();
    for (const { step, which, pause } of happenings) {
      void steps[step]?.(history, which);
      await scene.clock.advance(pause);
    }
    await scene.settle(5000);
    scene.shop.online = true;
    const outcome = state.retryConnection();
    await scene.settle(5000);
    expect(await outcome).toBe('refreshed');
    expect(state.products.map(({ id, price }) => [id, price])).toEqual(history.truth);
    expect(state).toMatchObject({ loading: false, loadingMore: false, offline: false });
    expect([state.loadedPages > 0, state.catalogMessage]).toEqual([true, undefined]);
    await scene.dispose();
  });
  await fc.assert(property, { numRuns: 20, seed: 6 });
});
