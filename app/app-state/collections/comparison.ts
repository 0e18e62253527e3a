import { parseInteger } from '../../base/json.ts';
import type { SerialChain } from '../../base/serial-chain.ts';
import type { Product } from '../../domain/product.ts';
import type { Preferences } from '../../platform/platform.ts';
import type { ProductMemory } from '../catalog/product-memory.ts';

interface Surroundings {
  readonly preferences: Preferences;
  /** The hub's own settings are written one after another. */
  readonly writes: SerialChain;
  readonly memory: ProductMemory;
  readonly notify: () => void;
}

const key = 'catalog.comparison';
const mostProducts = 4;

/** The products that the shopper compares, in the order in which they were chosen; kept from run to run. */
export class Comparison {
  private readonly _hub: Surroundings;
  private _ids: readonly number[];

  constructor(hub: Surroundings) {
    this._hub = hub;
    const stored = (hub.preferences.getStringList(key) ?? []).map((text) => parseInteger(text) ?? 0);
    this._ids = [...new Set(stored.filter((id) => id >= 1))].slice(0, mostProducts);
  }

  get ids(): readonly number[] {
    return this._ids;
  }

  has(productId: number): boolean {
    return this._ids.includes(productId);
  }

  /** False for a product that can't be compared, or when there is no room. */
  add(product: Product): boolean {
    const { memory } = this._hub;
    if (memory.removed.has(product.id)) return false;
    const newest = memory.project(product);
    if (!newest.isPublicCatalogItem) return false;
    if (this.has(newest.id)) return true;
    if (this._ids.length >= mostProducts) return false;
    memory.recall([newest]);
    this._choose([...this._ids, newest.id]);
    return true;
  }

  remove(productId: number): void {
    if (this.has(productId)) this._choose(this._ids.filter((id) => id !== productId));
  }

  private _choose(ids: readonly number[]): void {
    this._ids = ids;
    const { preferences, writes, notify } = this._hub;
    void writes.run(() => preferences.setStringList(key, ids.map(String)));
    notify();
  }
}
