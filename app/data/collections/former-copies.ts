import { intValue, type JsonObject, objectList, parseJson } from '../../base/json.ts';
import type { SecureStore } from '../../platform/platform.ts';

/** Former versions spread the copies of a list over so many small texts, by the products' ids; still earlier ones over so few. */
const drawers = 256;
const earlierDrawers = 64;

interface FormerCopies {
  readonly products: readonly JsonObject[];
  /** Where they lie. */
  readonly keys: readonly string[];
}

/** Reads what lies in the drawers of these products. Of two copies of one product, the newer one comes last. */
export async function readFormerCopies(
  store: SecureStore,
  name: string,
  ids: readonly number[],
): Promise<FormerCopies> {
  const places = new Set(ids.flatMap((id) => [id % drawers, id % earlierDrawers]));
  const earlier: JsonObject[] = [];
  const products: JsonObject[] = [];
  const keys: string[] = [];
  const read = async (drawer: number) => {
    const key = `${name}:${drawer}`;
    const text = await store.read(key);
    if (text === undefined) return;
    keys.push(key);
    for (const product of objectList(parseJson(text))) {
      (intValue(product.id) % drawers === drawer ? products : earlier).push(product);
    }
  };
  await Promise.all([...places].map(read));
  return { products: [...earlier, ...products], keys };
}
