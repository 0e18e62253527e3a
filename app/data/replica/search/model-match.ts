import { localText } from '../../../base/local-text.ts';
import { wordPattern } from './search-text.ts';

/** What a model is found by. */
export interface SearchableModel {
  readonly id: number;
  /** Its product code, folded. */
  readonly code: string;
  /** Everything it is found by, folded. */
  readonly text: string;
}

/** Tells which of a product's models a search meant. */
export class ModelMatch {
  private readonly _tokens: readonly string[];
  private readonly _code: string;
  private _patterns: readonly RegExp[] | undefined;

  constructor(search: string, tokens: readonly string[]) {
    this._tokens = tokens;
    this._code = localText(search.trim());
  }

  /** The one model whose code was typed, else the one that has every token as a word; nothing when there are more. */
  meant(models: readonly SearchableModel[]): number | undefined {
    const found = models.filter(({ text }) => this._tokens.every((token) => text.includes(token)));
    const exact = found.filter(({ code }) => code === this._code);
    const matches = exact.length > 0 ? exact : found.filter(({ text }) => this._hasWords(text));
    return matches.length === 1 ? matches[0]?.id : undefined;
  }

  private _hasWords(text: string): boolean {
    this._patterns ??= this._tokens.map(wordPattern);
    return this._patterns.every((pattern) => pattern.test(text));
  }
}
