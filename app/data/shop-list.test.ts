import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { type Deferred, deferred } from '../base/deferred.ts';
import { AuthFailure } from './session/auth-failure.ts';
import { type ListedPage, ShopList } from './shop-list.ts';

interface Entry {
  readonly id: number;
  readonly edition: number;
}

type Page = ListedPage<Entry>;

const perPage = 3;
const busy = new AuthFailure(503, '');

/** A list whose answers the test gives, in any order. */
class Entries extends ShopList<Entry> {
  shop: readonly Entry[] = [6, 5, 4, 3, 2, 1].map((id) => ({ id, edition: 0 }));
  readonly questions: { readonly page: number; readonly answer: Deferred<Page> }[] = [];
  private readonly _kept = new Map<number, Page>();

  get hasNewest(): boolean {
    return this.shop.slice(0, perPage).every((entry, place) => this.items[place] === entry);
  }

  /** The shop gives its answer, or has no time; then the phone may know an earlier one. */
  async answer(at: number, how: 'now' | 'busy' | 'kept' = 'now'): Promise<void> {
    const [question] = this.questions.splice(at, 1);
    if (question) {
      const { page, answer } = question;
      const kept = this._kept.get(page);
      if (how === 'now') answer.resolve(this._tell(page));
      else if (how === 'kept' && kept) answer.resolve({ ...kept, cached: true, isCutOff: true });
      else answer.reject(busy);
    }
    for (let turn = 0; turn < 20; turn++) await Promise.resolve();
  }

  protected get isWanted(): boolean {
    return true;
  }

  protected readPage(page = 1): Promise<Page> {
    const answer = deferred<Page>();
    this.questions.push({ page, answer });
    return answer.promise;
  }

  protected keyOf({ id }: Entry): string {
    return String(id);
  }

  protected explain(): string {
    return 'failed';
  }

  private _tell(page: number): Page {
    const end = page * perPage;
    const items = this.shop.slice(end - perPage, end);
    const answer = { items, next: end < this.shop.length ? page + 1 : undefined };
    this._kept.set(page, answer);
    return answer;
  }
}

const steps: Readonly<Record<string, (list: Entries) => unknown>> = {
  'an entry comes': (list) => {
    list.shop = [{ id: list.shop.length + 1, edition: 0 }, ...list.shop];
    return void list.renew();
  },
  'an entry changes': (list) => {
    list.shop = list.shop.map((entry, place) =>
      place === 1 ? { ...entry, edition: entry.edition + 1 } : entry,
    );
    return void list.renew();
  },
  'the list is pulled down': (list) => void list.load(),
  'the shopper wants more': (list) => void list.load({ more: true }),
  'the first question is answered': (list) => list.answer(0),
  'the last question is answered': (list) => list.answer(list.questions.length - 1),
  'the shop is busy': (list) => list.answer(0, 'busy'),
  'the phone knows an earlier answer': (list) => list.answer(0, 'kept'),
};

/** An entry has moved on to the second page, which the phone knows from before. */
const movedOn = [
  'the first question is answered',
  'the shopper wants more',
  'the first question is answered',
  'an entry comes',
  'the list is pulled down',
  'the first question is answered',
  'the shop is busy',
  'the shopper wants more',
  'the phone knows an earlier answer',
];

test('whatever fails, and in whatever order answers come, a list with nothing missing shows the newest', async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(fc.constantFrom(...Object.keys(steps)), { maxLength: 30 }), async (history) => {
      const list = new Entries();
      void list.load();
      for (const name of history) await steps[name]?.(list);
      do {
        if (list.isCutOff) void list.heal();
        await list.answer(0);
      } while (list.questions.length > 0 || list.isCutOff);
      const { hasNewest, cached, loading, loadingMore, error, items } = list;
      expect({ hasNewest, cached, loading, loadingMore, error }).toEqual({
        hasNewest: true,
        cached: false,
        loading: false,
        loadingMore: false,
        error: undefined,
      });
      expect(items.map(({ id }) => id)).toEqual(list.shop.slice(0, items.length).map(({ id }) => id));
    }),
    { numRuns: 2000, examples: [[movedOn]] },
  );
});

test('a page in the middle that is read again does not set where the list goes on', async () => {
  const list = new Entries();
  list.shop = Array.from({ length: 12 }, (_, place) => ({ id: 12 - place, edition: 0 }));
  const read = async (more: boolean, how?: 'kept') => {
    void list.load({ more });
    await list.answer(0, how);
  };
  for (const more of [false, true, false]) await read(more);
  await read(true, 'kept');
  await read(true);
  void list.heal();
  do await list.answer(0);
  while (list.questions.length > 0);
  void list.load({ more: true });
  expect(list.questions.map(({ page }) => page)).toEqual([4]);
});
