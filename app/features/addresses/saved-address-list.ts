import { FormatError } from '../../base/errors.ts';
import { intValue, isJsonObject, type JsonObject, objectList, objectMap } from '../../base/json.ts';
import { SavedAddress } from './saved-address.ts';

/** The account's address book, parsed and validated as a whole. */
export class SavedAddressList {
  /** Rises with every change of the book. */
  readonly revision: number;
  readonly items: readonly SavedAddress[];
  /** Under "billing_id" and "shipping_id" the ids of the addresses that orders begin with. */
  readonly defaults: Readonly<JsonObject>;

  /** Fails for a book that is broken in any part. */
  constructor(map: JsonObject) {
    this.revision = intValue(map.revision, -1);
    this.items = objectList(map.items).map((item) => SavedAddress.parse(item));
    this.defaults = objectMap(map.defaults);
    const isWhole =
      this.revision >= 0 &&
      Array.isArray(map.items) &&
      map.items.length === this.items.length &&
      isJsonObject(map.defaults) &&
      new Set(this.items.map(({ id }) => id)).size === this.items.length;
    if (!isWhole) throw new FormatError('Invalid address list');
  }

  byId(id: unknown): SavedAddress | undefined {
    return this.items.find((address) => address.id === id);
  }
}
