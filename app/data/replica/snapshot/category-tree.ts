import { isInteger, isJsonObject, type JsonObject, type JsonValue } from '../../../base/json.ts';

/** The parent of every product category by its id; 0 for those at the top. */
export type CategoryTree = ReadonlyMap<number, number>;

const schema = 'zelvora.product-category-tree.v1';
const maxTerms = 8192;
/** All categories of all products of one page. */
export const maxPageMemberships = 32_768;

/** The tree that came with a page of this revision; nothing unless it is complete and sound. */
export function readCategoryTree(
  snapshot: JsonValue | undefined,
  revision: string,
): CategoryTree | undefined {
  if (!isJsonObject(snapshot)) return undefined;
  const { schema: given, revision: state, complete, terms } = snapshot;
  if (given !== schema || state !== revision || complete !== true || !Array.isArray(terms)) return undefined;
  if (terms.length > maxTerms) return undefined;
  const tree = new Map<number, number>();
  for (const term of terms) {
    const { id, parent } = isJsonObject(term) ? term : {};
    if (!isInteger(id) || !isInteger(parent) || id < 1 || parent < 0 || tree.has(id)) return undefined;
    tree.set(id, parent);
  }
  return leadsToTheTop(tree) ? tree : undefined;
}

function leadsToTheTop(tree: CategoryTree): boolean {
  const proven = new Set([0]);
  for (const start of tree.keys()) {
    const chain = new Set<number>();
    let id: number | undefined = start;
    while (id !== undefined && !proven.has(id) && !chain.has(id)) {
      chain.add(id);
      id = tree.get(id);
    }
    if (id === undefined || chain.has(id)) return false;
    for (const link of chain) proven.add(link);
  }
  return true;
}

/** The tree as the offline catalog keeps it. */
export function projectCategoryTree(tree: CategoryTree | undefined, revision: string): JsonObject {
  if (!tree) return { schema, revision, complete: false };
  const terms = [...tree].sort(([a], [b]) => a - b).map(([id, parent]) => ({ id, parent }));
  return { schema, revision, complete: true, terms };
}

/** The categories of a product; nothing unless all of them are known and stand in the tree. */
export function categoryIdsOf(product: JsonObject, tree: CategoryTree): readonly number[] | undefined {
  const { categories_complete: complete, category_ids: ids } = product;
  if (complete !== true || !Array.isArray(ids) || ids.length > maxTerms) return undefined;
  const known = ids.filter((id): id is number => isInteger(id) && tree.has(id));
  return known.length === ids.length && new Set(known).size === ids.length ? known : undefined;
}

/** A category and everything below it. */
export function withDescendants(tree: CategoryTree, category: number): readonly number[] {
  const children = new Map<number, number[]>();
  for (const [id, parent] of tree) {
    const siblings = children.get(parent);
    if (siblings) siblings.push(id);
    else children.set(parent, [id]);
  }
  const found = [category];
  for (const id of found) found.push(...(children.get(id) ?? []));
  return found;
}
