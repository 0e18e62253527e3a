import { localText } from '../../app/base/local-text.ts';
import { ModelMatch } from '../../app/data/replica/search/model-match.ts';
import { searchText, searchTokens } from '../../app/data/replica/search/search-text.ts';
import type { Offer, ShopModel, ShopProduct } from './shop-product.ts';

/** What products and models are found by, kept as long as their names stay. */
const texts = new WeakMap<Offer, { readonly name: string; readonly text: string }>();

/**
 * Full-text search over products and their models. The rules are those of the phone's offline catalog, so that both
 * find the same: each word must occur, be it within another one.
 */
export class Search {
  private readonly _tokens: readonly string[];
  private readonly _match: ModelMatch;

  constructor(text: string) {
    this._tokens = searchTokens(text);
    this._match = new ModelMatch(text, this._tokens);
  }

  /** A product is found by its own text or by that of a model, which has to be in stock when only such are wanted. */
  finds(product: ShopProduct, inStock: boolean): boolean {
    const models = () => modelsOf(product, inStock);
    return this._holds(textOf(product)) || models().some((model) => this._holds(modelText(product, model)));
  }

  /** The one model that was meant, when the words name a model and not the whole family. */
  modelOf(product: ShopProduct, inStock: boolean): number | undefined {
    if (this._holds(textOf(product))) return undefined;
    return this._match.meant(
      modelsOf(product, inStock).map((model) => ({
        id: model.id,
        code: localText(model.sku),
        text: modelText(product, model),
      })),
    );
  }

  private _holds(text: string): boolean {
    return this._tokens.every((token) => text.includes(token));
  }
}

function modelsOf({ models }: ShopProduct, inStock: boolean): readonly ShopModel[] {
  return inStock ? models.filter(({ stock }) => stock > 0) : models;
}

function textOf(product: ShopProduct): string {
  const { part, specs, aliases } = product.article;
  return folded(product, () => [product.sku, part, ...specs.map(([, value]) => value), ...aliases]);
}

function modelText({ article }: ShopProduct, model: ShopModel): string {
  return folded(model, () => [model.sku, article.part, model.model.option]);
}

function folded(offer: Offer, others: () => readonly string[]): string {
  const { name } = offer;
  const known = texts.get(offer);
  if (known?.name === name) return known.text;
  const text = searchText([name, ...others()].join(' '));
  texts.set(offer, { name, text });
  return text;
}
