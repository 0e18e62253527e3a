/*
 * Keeps an in-memory index from words to products and ranks the products that hold all words of a
 * query. The constructor files each product's words with weights, and searching looks up each
 * word, intersects the finds and adds a bonus for closeness, stock and fame. Products are known by
 * their position in the given array, which links the word entries to the texts kept for matches
 * inside codes. `matchedModel` needs no index: it picks a single model by comparing the query with
 * a product's words directly.
 */
import {
  commonWords,
  compact,
  joinedCodes,
  mendWord,
  nearMiss,
  neighbours,
  queryWords,
  searchWords,
} from './search-text.ts';
import type { ShopModel, ShopProduct } from './shop-product.ts';

/** How much a word counts by where it stands. */
const weights = { code: 60, firstWord: 16, name: 10, category: 5, alias: 7, spec: 2, model: 3 } as const;

interface Entry {
  /** Product places and weights, one after the other. */
  readonly places: number[];
}

/** Finds products by words: whole ones first, then beginnings, then parts of part numbers, then near misses. */
export class SearchIndex {
  private readonly _products: readonly ShopProduct[];
  private readonly _entries = new Map<string, Entry>();
  /** Every word in order, to find those with a common beginning. */
  private readonly _sorted: readonly string[];
  /**
   * Part number and name run together, at the same position as the product in `_products`.
   */
  private readonly _compact: readonly string[];

  constructor(products: readonly ShopProduct[]) {
    this._products = products;
    products.forEach((product, place) => void this._add(product, place));
    // Must follow the filling of `_entries`. The default sort orders strings as `<` does, which
    // the binary search in `_firstWith` relies on.
    this._sorted = [...this._entries.keys()].sort();
    this._compact = products.map((product) => compact(`${product.article.part} ${product.article.name}`));
  }

  /** The products that hold every word, best first; a code may be typed in pieces. */
  search(text: string): ShopProduct[] {
    const words = queryWords(text);
    // Joined codes are tried only after the words as typed find nothing: "hc sr 04" goes on to
    // "hcsr 04", "hc sr04" and then "hcsr04". The first attempt with a result wins.
    for (const attempt of [words, ...joinedCodes(words)]) {
      const found = this._holders(attempt, text);
      if (found.length > 0) return found;
    }
    return [];
  }

  private _holders(words: readonly string[], text: string): ShopProduct[] {
    let scores: Map<number, number> | undefined;
    for (const word of words) {
      const found = this._find(word);
      if (!scores) scores = found;
      else {
        // Keeps only products that also hold this word and adds up their scores.
        const both = new Map<number, number>();
        for (const [place, score] of scores) {
          const more = found.get(place);
          if (more !== undefined) both.set(place, score + more);
        }
        scores = both;
      }
      if (scores.size === 0) return [];
    }
    // Taken from the raw text rather than from `words`, so pairs follow what was typed even when a
    // joined attempt is being scored.
    const pairs = neighbours(text);
    const ranked: { product: ShopProduct; score: number }[] = [];
    for (const [place, score] of scores ?? []) {
      const product = this._products[place];
      // The index files models' words under their product, so two words could come from two
      // different models; such a product is dropped here.
      if (product && (words.length < 2 || product.models.length === 0 || holdsTogether(product, words)))
        ranked.push({ product, score: score + this._bonus(product, place, pairs) });
    }
    return ranked
      .sort((a, b) => b.score - a.score || a.product.id - b.product.id)
      .map(({ product }) => product);
  }

  private _bonus(product: ShopProduct, place: number, pairs: readonly string[]): number {
    const text = this._compact[place] ?? '';
    // The share of typed pairs that stand together, worth up to 14: three words make two pairs,
    // and one of them found gives 7. A product gets here only through a word, so `pairs` is not
    // empty.
    const together = pairs.reduce((sum, pair) => sum + (text.includes(pair) ? 14 : 0), 0) / pairs.length;
    const stock = product.models.length > 0 || product.stock > 0 ? 8 : 0;
    return together + stock + product.article.fame / 5;
  }

  /**
   * Each looser way of matching gets a smaller share of the weight, and the loosest run only when
   * the stricter ones found nothing.
   */
  private _find(word: string): Map<number, number> {
    const scores = new Map<number, number>();
    const take = (entry: Entry | undefined, share: number) => {
      if (!entry) return;
      for (let at = 0; at < entry.places.length; at += 2) {
        const place = entry.places[at] ?? 0;
        const score = (entry.places[at + 1] ?? 0) * share;
        // A product reached through several words keeps its best score, not the sum; so the whole
        // word, met again among the beginnings, keeps its full weight.
        if (score > (scores.get(place) ?? 0)) scores.set(place, score);
      }
    };
    take(this._entries.get(word), 1);
    // "10" does not mean "100", but a shopper may still be typing.
    const begun = /^[0-9.]+$/.test(word) && word.length < 5 ? 0.15 : 0.6;
    // Words with a common beginning stand side by side in sorted order, so the first one that
    // differs ends the run.
    for (let at = this._firstWith(word); this._sorted[at]?.startsWith(word); at++)
      take(this._entries.get(this._sorted[at] ?? ''), begun);
    // One or two letters would occur inside far too many texts.
    if (scores.size > 0 || word.length < 3) return scores;
    this._compact.forEach((text, place) => {
      if (text.includes(word)) scores.set(place, weights.name * 0.5);
    });
    if (scores.size > 0) return scores;
    // Index words are stored in the shop's own choice, so "ardiuno" has to be mended to that word
    // before it can be looked up.
    take(this._entries.get(mendWord(word) ?? ''), 0.5);
    for (const known of this._sorted) if (nearMiss(known, word)) take(this._entries.get(known), 0.4);
    return scores;
  }

  /**
   * Binary search for the first word not below `beginning`; gives the array's length when there is
   * none.
   */
  private _firstWith(beginning: string): number {
    let low = 0;
    let high = this._sorted.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((this._sorted[middle] ?? '') < beginning) low = middle + 1;
      else high = middle;
    }
    return low;
  }

  private _add(product: ShopProduct, place: number): void {
    // Gathers the highest weight for each word first, so that a product enters a word's list once.
    const best = new Map<string, number>();
    const take = (words: readonly string[], weight: number) => {
      for (const word of words) if ((best.get(word) ?? 0) < weight) best.set(word, weight);
    };
    const { article } = product;
    take([product.sku], weights.code);
    take(searchWords(article.part), weights.name + 2);
    // In «سنسور دما …» the first words say what the thing is; later ones what it fits.
    searchWords(product.name).forEach((word, step) => {
      // The first words get 16, 14 and 12, then 10, 9 and so on down to 4. A compound uses up
      // several steps, as its joined form and its parts each count.
      const weight = step < 3 ? weights.firstWord - step * 2 : weights.name - Math.min(6, step - 3);
      if ((best.get(word) ?? 0) < weight) best.set(word, weight);
    });
    take(commonWords(product.category.name), weights.category);
    for (const alias of article.aliases) take(commonWords(alias), weights.alias);
    for (const texts of article.specs) for (const text of texts) take(commonWords(text), weights.spec);
    for (const { model, sku } of product.models) take([sku, ...commonWords(model.option)], weights.model);
    for (const [word, weight] of best) {
      const entry = this._entries.get(word);
      if (entry) entry.places.push(place, weight);
      else this._entries.set(word, { places: [place, weight] });
    }
  }
}

/** A variable product is found when its own text holds every word, or when one single model does. */
function holdsTogether(product: ShopProduct, words: readonly string[]): boolean {
  return (
    holdsAll(ownText(product), words) ||
    product.models.some((model) => holdsAll(modelText(product, model), words))
  );
}

/** The one model that was meant, when the words name a model and not the whole family. */
export function matchedModel(product: ShopProduct, text: string): ShopModel | undefined {
  const words = queryWords(text);
  if (words.length === 0 || holdsAll(ownText(product), words)) return undefined;
  // A full model code goes before beginnings: with models "ab1" and "ab10", typing "ab1" would
  // otherwise fit both and name neither.
  const exact = product.models.filter((model) => model.sku === words[0] && words.length === 1);
  const matched =
    exact.length > 0 ? exact : product.models.filter((model) => holdsAll(modelText(product, model), words));
  return matched.length === 1 ? matched[0] : undefined;
}

function ownText({ name, sku, article, category }: ShopProduct): Set<string> {
  const specs = article.specs.map(([label, value]) => `${label} ${value}`);
  return new Set(searchWords([name, sku, category.name, ...article.aliases, ...specs].join(' ')));
}

/**
 * Includes the product's own words, so a query may name the family with one word and the model
 * with another.
 */
function modelText(product: ShopProduct, model: ShopModel): Set<string> {
  return new Set([...ownText(product), ...searchWords(`${model.name} ${model.sku}`)]);
}

/**
 * A beginning is enough: "dht" is held by "dht22". An empty list of words counts as held.
 */
function holdsAll(text: ReadonlySet<string>, words: readonly string[]): boolean {
  return words.every((word) => text.has(word) || [...text].some((known) => known.startsWith(word)));
}
