import { intValue, objectMap } from '../../base/json.ts';
import { membersOf, type OrderedJson, plainJson } from '../../base/ordered-json.ts';
import { rowId } from './cart-record.ts';

type Members = ReadonlyMap<string, OrderedJson>;

/**
 * The carts in a stored text. Former versions wrote a short text beside a long one, with the rows and edits that had
 * changed since; both have the same "edition". A text of today has none.
 */
export function withFormerChanges(text: OrderedJson | undefined, changes: OrderedJson | undefined): Members {
  const [long, short] = [membersOf(text), membersOf(changes)];
  const carts = membersOf(long.get('accounts'));
  if (!long.has('edition') || short.get('edition') !== long.get('edition')) return carts;
  const changed = [...membersOf(short.get('accounts'))].map(([owner, value]): [string, OrderedJson] => {
    const [before, cart] = [membersOf(carts.get(owner)), membersOf(value)];
    const rows = [...rowsOf(before), ...rowsOf(cart)].map(
      (row) => [rowId(objectMap(plainJson(row))), row] as const,
    );
    const items = [...new Map(rows).values()].filter((row) => intValue(row.get('quantity')) > 0);
    const edits = [...membersOf(before.get('pending')), ...membersOf(cart.get('pending'))];
    const pending = new Map([...new Map(edits)].filter(([, edit]) => edit !== null));
    const order = before.get('display_order') ?? null; // the only member that both share
    return [owner, new Map([['display_order', order], ...cart, ['items', items], ['pending', pending]])];
  });
  return new Map([...carts, ...changed]);
}

function rowsOf(cart: Members): readonly Members[] {
  const items = cart.get('items');
  return Array.isArray(items) ? items.map(membersOf) : [];
}
