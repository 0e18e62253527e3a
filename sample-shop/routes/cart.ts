/*
 * Opens carts over HTTP and applies batches of quantity changes to them. A bearer token leads to
 * the account's cart, otherwise the cart token header leads to a guest's. A batch is checked for
 * form first, then carts.change compares it with the cart; no conflicts means the cart is the
 * answer, and any conflict gives a 409 with the conflicts and the current cart. Claiming hands a
 * guest's cart to the signed-in account.
 */
import { isInteger, isJsonObject, type JsonValue } from '../../app/base/json.ts';
import { type Answer, jsonAnswer } from '../http/answer.ts';
import { BadRequest, type ShopRequest } from '../http/shop-request.ts';
import { isStranger } from '../http/stranger.ts';
import type { Shop } from '../shop.ts';
import type { Cart, CartChange } from '../state/carts.ts';

/**
 * A batch has 1 to 40 lines, and a quantity runs from 0 to 999.
 */
const mostChanges = 40;
const mostPieces = 999;

/** The carts of guests, each known by its token, and of accounts. */
export function cartRoutes(shop: Shop): void {
  const { accounts, answered, carts, router } = shop;
  shop.offer(() => ({ capabilities: { cloud_cart: true } }));

  /** A guest whose cart is unknown, or has moved into an account, begins a new one. */
  const find = (request: ShopRequest): Cart => {
    const token = request.header('x-zelvora-cart');
    const cart = request.bearer ? carts.ofAccount(accounts.require(request).accountId) : carts.ofGuest(token);
    // Under isStranger, a token that was sent must belong to the cart found. Otherwise a client
    // that names one cart would be given another without noticing.
    if (isStranger && token !== '' && cart?.token !== token) throw new BadRequest(404, 'cart_not_found');
    return cart ?? carts.openForGuest();
  };
  // A cart belongs to one shopper and changes often, so no cache may keep it.
  const answer = (cart: Cart): Answer =>
    jsonAnswer(carts.document(cart), 200, { 'cache-control': 'no-store' });

  router.api('GET', '/cart', (request) => answer(find(request)));
  router.api('POST', '/cart', (request) => answer(find(request)));

  router.api('PATCH', '/cart', async (request) => {
    const { operation_id: operationId, items } = await request.json();
    // Malformed items are refused before find runs, so they do not open a new guest cart.
    const changes = readChanges(items);
    const cart = find(request);
    const conflicts = carts.change(cart, readOperationId(operationId), changes);
    if (conflicts.length === 0) return answer(cart);
    return jsonAnswer(
      {
        code: 'cart_conflict',
        message: 'سبد شما در دستگاه دیگری تغییر کرده است.',
        conflicts,
        cart: carts.document(cart),
      },
      409,
    );
  });

  router.api('POST', '/cart/claim', async (request) => {
    const operationId = readOperationId((await request.json()).operation_id);
    const account = carts.ofAccount(accounts.require(request).accountId);
    const token = request.header('x-zelvora-cart');
    // The callback's result is empty because the answer is built from the account's cart
    // afterwards. The key holds the account's cart id, which keeps equal operation ids of two
    // accounts apart.
    answered.once(`cart-claim/${account.id}`, operationId, null, () => {
      const guest = carts.ofGuest(token);
      if (guest) carts.claim(account, guest);
      else if (isStranger && token !== '') throw new BadRequest(404, 'cart_not_found');
      return {};
    });
    return answer(account);
  });
}

function readOperationId(value: JsonValue | undefined): string {
  if (typeof value !== 'string' || !/^[0-9a-f-]{36}$/.test(value)) {
    throw new BadRequest(400, 'invalid_operation_id');
  }
  return value;
}

function readChanges(items: JsonValue | undefined): CartChange[] {
  const changes = Array.isArray(items) ? items.map(readChange) : [];
  const isBatch = changes.length >= 1 && changes.length <= mostChanges;
  // Each id may occur once: ids 5, 5 and 8 make a set of 2 against 3 changes, and the batch is
  // refused. Items that are no list become an empty batch and fail the minimum of 1.
  if (!isBatch || new Set(changes.map(({ id }) => id)).size < changes.length) throw invalidItems();
  return changes;
}

function readChange(item: JsonValue): CartChange {
  if (!isJsonObject(item)) throw invalidItems();
  const { id, quantity, base_quantity: baseQuantity } = item;
  // Zero is allowed because it takes a line out, and as a base it means that the line is not in
  // the cart yet.
  const isQuantity = (value: unknown): value is number =>
    isInteger(value) && value >= 0 && value <= mostPieces;
  if (!isInteger(id) || id < 1 || !isQuantity(quantity) || !isQuantity(baseQuantity)) throw invalidItems();
  return { id, quantity, baseQuantity };
}

function invalidItems(): BadRequest {
  return new BadRequest(400, 'invalid_items');
}
