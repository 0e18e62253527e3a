/*
 * Builds what the tests of an exchange share: products, a small hub, codes with a chosen end and a
 * batch of one line. The hub and its `auth` are separate notifiers, so a change of the cart and a
 * change of the session reach their listeners by different ways.
 */
import type { AppState } from '../../app-state/app-state.ts';
import { ChangeNotifier } from '../../base/change-notifier.ts';
import { CartLine } from '../../data/cart-line.ts';
import { Product } from '../../domain/product.ts';
import type { ExchangeBatch } from './exchange-batch.ts';

export function sampleProduct(id: number, sku = `S${id}`, type = 'simple'): Product {
  return new Product({ id, sku, type, name: `Product ${id}` });
}

/** As much of the hub as an exchange asks for; nobody is signed in. */
export class ExchangeHub extends ChangeNotifier {
  readonly auth = Object.assign(new ChangeNotifier(), {
    isMiniApp: false,
    privateContextAllowed: true,
    signedIn: false,
    sessionIdentity: undefined as string | undefined,
    expiresAt: undefined as number | undefined,
  });
  readonly knownProducts = new Map<number, Product>();
  readonly cartLines = new Map<number, CartLine>();

  signIn(session: string | undefined): void {
    // Both fields change before the one notification, so no listener sees half a session.
    Object.assign(this.auth, { signedIn: session !== undefined, sessionIdentity: session });
    this.auth.notifyListeners();
  }

  putIntoCart(product: Product, quantity: number): void {
    this.cartLines.set(product.id, new CartLine(product, quantity));
    this.notifyListeners();
  }

  get state(): AppState {
    return this as unknown as AppState;
  }
}

/** The codes of an exchange that ends at a moment, in milliseconds since 1970. */
export function codesUntil(end: number): { readonly pairing: string; readonly envelope: string } {
  // The end stands in the first eight hex digits, in whole seconds, where `LineExchange.expiresAt`
  // reads it: 1999 ms gives 00000001, which reads back as 1000.
  const id = Math.floor(end / 1000)
    .toString(16)
    .padStart(8, '0')
    .padEnd(32, 'a');
  // 40 letters are the fewest that `isEnvelope` takes after the number.
  return { pairing: `zvpair:${id}:${'b'.repeat(64)}`, envelope: `zvdata:${id}:${'C'.repeat(40)}` };
}

export const sampleBatch: ExchangeBatch = {
  kind: 'order',
  lines: [{ productId: 9, sku: '', quantity: 3 }],
};
