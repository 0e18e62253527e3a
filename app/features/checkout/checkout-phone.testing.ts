import type { JsonObject, JsonValue } from '../../base/json.ts';
import { AddressPhone } from '../addresses/address-phone.testing.ts';
import { CheckoutController } from './checkout-controller.ts';
import { checkoutJournalKey } from './checkout-journal.ts';
import { SecureCheckoutVault } from './secure-checkout-vault.ts';

/** A phone whose shopper has something in the cart. */
export class CheckoutPhone extends AddressPhone {
  /** What lies in the cart: one product. */
  readonly product = this.shop.catalog.examples.ordinary;

  static async open({
    quantity = 2,
    account,
  }: {
    quantity?: number;
    account?: number;
  } = {}): Promise<CheckoutPhone> {
    const phone = new CheckoutPhone(account);
    await phone.signIn();
    phone.shop.catalog.change(phone.product, { stock: 50, price: 100_000 });
    phone.fillCart(quantity);
    return phone;
  }

  /** Another device of the account changes how many pieces lie in the cart. */
  fillCart(quantity: number): void {
    const { carts } = this.shop;
    const cart = carts.ofAccount(this.account);
    const baseQuantity = carts.quantities(cart).get(this.product) ?? 0;
    carts.change(cart, crypto.randomUUID(), [{ id: this.product, quantity, baseQuantity }]);
  }

  /** The checkout as its page opens it. */
  openCheckout(): CheckoutController {
    const request = (method: string, path: string, options?: { body?: JsonValue }) =>
      this.auth.request(method, path, options);
    return new CheckoutController({
      addressLocationsEnabled: true,
      savedAddressesEnabled: true,
      request,
      vault: new SecureCheckoutVault(this.secureStore, checkoutJournalKey(this.account)),
      clock: this.clock,
    });
  }

  /** A checkout in which everything is chosen, and priced. */
  async openReview(paymentMethod = 'online'): Promise<CheckoutController> {
    const checkout = this.openCheckout();
    await checkout.initialize();
    checkout.choose({ billing: { ...checkout.billing, country: 'IR', state: 'THR' }, paymentMethod });
    await checkout.quote();
    checkout.acceptTerms(true);
    return checkout;
  }

  get journal(): JsonObject {
    return JSON.parse(this.texts.get(checkoutJournalKey(this.account)) ?? '{}') as JsonObject;
  }

  get orders(): readonly JsonObject[] {
    return this.shop.orders.page(this.account, 1).items;
  }
}
