import { settle } from '../../base/fake-clock.testing.ts';
import type { JsonValue } from '../../base/json.ts';
import { sampleProduct } from '../../data/scripted-shop.testing.ts';
import type { CatalogPage } from '../../domain/catalog-page.ts';
import { CatalogQuery } from '../../domain/catalog-query.ts';
import { Product } from '../../domain/product.ts';
import type { Preferences } from '../../platform/platform.ts';
import { BrowseChoices } from './browse-choices.ts';
import { CatalogListing } from './catalog-listing.ts';
import { CatalogMarks } from './catalog-marks.ts';
import { ProductMemory } from './product-memory.ts';

interface Question {
  readonly query: CatalogQuery;
  readonly page: number;
  give(page: Partial<CatalogPage> | Error): Promise<void>;
}

export function product(id: number, more: Record<string, JsonValue> = {}): Product {
  const usual = { card_image: { src: `https://m.example/${id}.webp` }, prices: { price: '1000' } };
  return new Product(sampleProduct(id, { ...usual, ...more }));
}

export function page(ids: readonly number[], more: Partial<CatalogPage> = {}): CatalogPage {
  return {
    products: ids.map((id) => product(id)),
    hasMore: true,
    total: 90,
    cached: false,
    local: false,
    partialCoverage: false,
    taxonomySnapshot: undefined,
    revision: 'r1',
    ...more,
  };
}

/** A listing whose shop answers when the test says so. */
export class ListingScene {
  readonly questions: Question[] = [];
  /** What is known without the shop: first pages by query key, any page by key and number. */
  readonly firstPages = new Map<string, Product[]>();
  readonly pages = new Map<string, CatalogPage>();
  readonly stored = new Map<string, boolean>();
  /** What the listing asked of others, in order. */
  readonly calls: string[] = [];
  session: string | undefined = 'a';
  readonly marks: CatalogMarks;
  readonly memory = new ProductMemory({ invalidateProducts: (ids) => this.calls.push(`old ${[...ids]}`) });
  readonly listing: CatalogListing;

  constructor({ photoExploration = false, firstPage = [] as Product[] } = {}) {
    const scene = this;
    this.firstPages.set(CatalogQuery.all.key, firstPage);
    const preferences = {
      getBool: (key: string) => this.stored.get(key),
      setBool: async (key: string, value: boolean) => Boolean(this.stored.set(key, value)),
    } as Preferences;
    const auth = {
      get sessionIdentity() {
        return scene.session;
      },
    };
    const notify = () => undefined;
    this.marks = new CatalogMarks(auth, this.memory);
    const repository = {
      products: (query: CatalogQuery, number: number) => this._ask(query, number),
      cachedProducts: (query: CatalogQuery) => this.firstPages.get(query.key) ?? [],
      cachedBrowserPage: async (query: CatalogQuery, number: number) =>
        this.pages.get(`${query.key} ${number}`),
    };
    const hub = {
      marks: this.marks,
      revalidation: {
        queue: ({ listing = false }) => this.calls.push(listing ? 'read listing' : 'read products'),
        retryListing: () => undefined,
      },
      replica: { observe: (revision: string | undefined) => this.calls.push(`revision ${revision}`) },
      collections: { invalidate: () => this.calls.push('collections') },
      notify,
    };
    const choices = new BrowseChoices({ preferences, feedback: notify, notify }, photoExploration);
    this.listing = new CatalogListing(hub, repository, this.memory, choices);
  }

  get ids(): string {
    return this.listing.state.products.map(({ id }) => id).join();
  }

  /** The question that was asked last. */
  get question(): Question {
    const question = this.questions.at(-1);
    if (!question) throw new Error('Nothing was asked');
    return question;
  }

  /** Shows a first page as if the shopper had just opened the store. */
  async open(answer: CatalogPage): Promise<void> {
    void this.listing.refresh();
    await this.question.give(answer);
    this.calls.length = 0;
  }

  private _ask(query: CatalogQuery, number: number): Promise<CatalogPage> {
    const answer = Promise.withResolvers<CatalogPage>();
    this.questions.push({
      query,
      page: number,
      give: async (result) => {
        if (result instanceof Error) answer.reject(result);
        else answer.resolve({ ...page([]), ...result });
        await settle();
      },
    });
    return answer.promise;
  }
}
