/*
 * Turns one category of the store's JSON into a read-only value; a picture's `src` is kept as it
 * came, and only if it is a string.
 */
import { intValue, type JsonObject, objectMap, textForm } from '../base/json.ts';
import { plainText } from '../base/plain-text.ts';

/** A category of the store. */
export class Category {
  readonly id: number;
  readonly name: string;
  readonly slug: string;
  /** How many products it holds. */
  readonly count: number;
  /** 0 at the top level. */
  readonly parent: number;
  readonly image: string | undefined;

  constructor(json: JsonObject) {
    const image = objectMap(json.image).src;
    this.id = intValue(json.id);
    this.name = plainText(json.name);
    this.slug = textForm(json.slug);
    this.count = intValue(json.count);
    this.parent = intValue(json.parent);
    this.image = typeof image === 'string' ? image : undefined;
  }

  /**
   * An arrow without `this`, so it can be handed to `map` as it stands.
   */
  static readonly fromJson = (json: JsonObject): Category => new Category(json);
}
