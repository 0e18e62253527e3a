import type { AppState } from '../../../app-state/app-state.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { type JsonObject, objectList, textForm } from '../../../base/json.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { needsPhone } from '../../account/view/needs-phone.ts';
import { AddressLocation } from '../../addresses/address-location.ts';
import { AddressMapConfig } from '../../addresses/address-map-config.ts';
import type { SavedAddress } from '../../addresses/saved-address.ts';
import { chooseSavedAddress } from '../../addresses/view/choose-saved-address.ts';
import { pickAddressLocation } from '../../addresses/view/pick-address-location.ts';
import type { Order } from '../../orders/order.ts';
import type { NewChoices } from '../checkout-choices.ts';
import { CheckoutController } from '../checkout-controller.ts';
import { checkoutJournalKey } from '../journaled-order.ts';
import { SecureCheckoutVault } from '../secure-checkout-vault.ts';
import type { CheckoutPage } from './checkout-page.ts';
import { type AddressRole, ChosenAddresses } from './chosen-addresses.ts';
import { CouponField } from './coupon-field.ts';
import { SentOrder } from './sent-order.ts';

export type CheckoutStep = 0 | 1 | 2;
const lastStep = 2;

/** For so many milliseconds the shopper still waits for a way on of which she has read that the shop is out of reach. */
const patience = 10_000;

const cartFirst = 'ابتدا تغییرات سبد را هماهنگ کنید.';

/**
 * What belongs to the checkout's page: the way through its steps, and what the shopper does in them. Everything that
 * counts for the order is in its `checkout`.
 */
export class CheckoutScreenState extends ChangeNotifier {
  readonly checkout: Readonly<CheckoutController>;
  private readonly _page: CheckoutPage;
  private readonly _hub: AppState;
  private readonly _addresses: ChosenAddresses;
  private readonly _coupon: CouponField;
  private readonly _sent: SentOrder;
  private _hasBegun = false;
  private _isWaiting = false;
  private _step: CheckoutStep = 0;
  /** The way on was pressed, and the shop could not be asked: when, and for which choices. */
  private _heldUp: { readonly at: number; readonly generation: number } | undefined;
  private _editContact = false;
  private _isHealing = false;

  constructor(page: CheckoutPage) {
    super();
    this._page = page;
    this._hub = page.hub;
    const { auth, platform } = page.hub;
    const session = auth.sessionIdentity;
    this.checkout = new CheckoutController({
      addressLocationsEnabled: this.addressLocationsEnabled,
      savedAddressesEnabled: this.savedAddressesEnabled,
      request: async (method, path, options) => {
        // What was written in one account is never sent in the name of another.
        if (auth.sessionIdentity !== session) throw new AuthFailure(401, 'برای ادامه خرید وارد حساب شوید.');
        return page.hub.checkoutRequest(method, path, options);
      },
      vault: new SecureCheckoutVault(platform.secureStore, checkoutJournalKey(auth.accountId)),
      followsOrder: page.followsOrder ?? false,
      onCodesRefused: (codes) => this._coupon.tellRefused(codes),
      clock: auth.shopClock,
    });
    const { checkout } = this;
    const notify = () => this.notifyListeners();
    checkout.addListener(notify);
    this._addresses = new ChosenAddresses(page.hub, checkout, notify);
    this._coupon = new CouponField({ page, checkout, quote: () => this.quote(), notify });
    this._sent = new SentOrder(page, checkout, notify);
  }

  /** What can be ordered is on its way, or about to be asked for. */
  get isLoading(): boolean {
    return !this._hasBegun || (this.checkout.busy && !this._isHealing);
  }

  /** Something has failed for want of the shop, or the shop has not told yet what it knows of a payment. */
  get isCutOff(): boolean {
    return this.checkout.isCutOff || this._addresses.isCutOff || this.isPaymentOpen;
  }

  /** She may have paid, and the shop has not told yet. */
  get isPaymentOpen(): boolean {
    return this._sent.isPaymentOpen;
  }

  /** The shop is asked for what the next step needs: the buttons wait. */
  get busy(): boolean {
    return this._isWaiting || this.checkout.busy;
  }

  /** Which address is the usual one is not known yet. */
  get isReadingBook(): boolean {
    return this._addresses.isReading && !this._isHealing;
  }

  get step(): CheckoutStep {
    return this._step;
  }

  /** The cart is empty by now: it was ordered, or emptied, on another device. */
  get hasNothingToOrder(): boolean {
    const { items } = this.checkout.snapshot;
    return Array.isArray(items) && items.length === 0;
  }

  /** The placed order, once there is a receipt. */
  get order(): Order | undefined {
    return this._sent.order;
  }

  /** The addresses of the book that were chosen on this page, or were there from the start. */
  get selectedAddresses(): ReadonlyMap<AddressRole, SavedAddress> {
    return this._addresses.all;
  }

  /** The contact details show as fields, not as they will be printed. */
  get editContact(): boolean {
    return this._editContact;
  }

  get couponText(): string {
    return this._coupon.text;
  }

  /** The code that the shop did not take, until another one is written. */
  get refusedCoupon(): string | undefined {
    return this._coupon.refused;
  }

  get savedAddressesEnabled(): boolean {
    return this._hub.capability('native_saved_addresses');
  }

  get addressLocationsEnabled(): boolean {
    return this._hub.capability('native_address_locations');
  }

  async initialize(): Promise<void> {
    this._hasBegun = true;
    this._isHealing = false;
    this.notifyListeners();
    await this.checkout.initialize();
    await this._addresses.read();
  }

  /** Asks again for what is missing, without a word until it is there. */
  async heal(): Promise<void> {
    if (this.isPaymentOpen) {
      await this._sent.lookAtPayment();
      return;
    }
    // Who has chosen something else since has to press anew.
    const press = this._heldUp?.generation === this.checkout.generation ? this._heldUp : undefined;
    this._isHealing = true;
    await this._sent.follow(() => this.checkout.heal({ stillHolds: press !== undefined }));
    if (!this._addresses.isRead) await this._addresses.read();
    this._isHealing = false;
    this.notifyListeners();
    if (press && press === this._heldUp && !this.isCutOff) await this._resume(press.at);
  }

  /** The shopper was away, if only for a moment. */
  comeBack(): void {
    this.checkout.comeBack(this._hub.auth.shopClock.latest());
  }

  override dispose(): void {
    this.checkout.dispose();
    super.dispose();
  }

  // The way through the steps

  async next(): Promise<void> {
    if (this.busy) return;
    this._heldUp = undefined;
    if ((await this._goOn()) || !this.isCutOff) return;
    this._heldUp = { at: this._hub.auth.shopClock.latest(), generation: this.checkout.generation };
  }

  /** The shop can be asked again: who has only just pressed is led on, everybody else finds the message. */
  private async _resume(heldUpAt: number): Promise<void> {
    const { context } = this._page;
    const isAwaited = this._hub.auth.shopClock.latest() - heldUpAt < patience && context.isCurrent;
    if (!isAwaited || this.busy || this.disposed) return;
    this._heldUp = undefined;
    if (await this._goOn()) ZvToast.show(context, 'اتصال برقرار شد و خرید ادامه یافت.', { kind: 'success' });
  }

  /** Takes the next step; false when something is in the way, which is told. */
  private async _goOn(): Promise<boolean> {
    const missing = this._step === 0 ? await this._missingAddress() : this._missingChoice();
    if (this.disposed) return false;
    if (missing !== undefined) {
      if (missing !== '') ZvToast.show(this._page.context, missing, { kind: 'warning' });
      return false;
    }
    this._page.blur();
    if (!(await this._priceNextStep()) || this.disposed) return false;
    this._step = Math.min(this._step + 1, lastStep) as CheckoutStep;
    this.notifyListeners();
    return true;
  }

  /** What the address step still needs; the form itself says what is wrong in it. */
  private async _missingAddress(): Promise<string | undefined> {
    const { _addresses: addresses } = this;
    if (!this._page.validate()) return '';
    if (!this.savedAddressesEnabled || !addresses.missing) return undefined;
    // The usual address may stand in the book: nobody has to choose before it was read.
    const isRead = addresses.isRead || (await this._waitFor(addresses.read()));
    const { missing } = addresses;
    if (!missing) return undefined;
    this._page.leadTo(missing);
    return isRead ? 'نشانی را انتخاب کنید.' : 'دریافت نشانی‌ها انجام نشد. اتصال را بررسی کنید.';
  }

  private async _waitFor<T>(work: Promise<T>): Promise<T> {
    this._isWaiting = true;
    this.notifyListeners();
    try {
      return await work;
    } finally {
      this._isWaiting = false;
      this.notifyListeners();
    }
  }

  private _missingChoice(): string | undefined {
    const { choices, snapshot } = this.checkout;
    const { paymentMethod, shippingMethods } = choices;
    const hasRates = objectList(snapshot.shipping_packages).every(({ package_id: id }) =>
      shippingMethods.has(textForm(id)),
    );
    if (paymentMethod !== '' && hasRates) return undefined;
    this._page.validate(); // shows which, and leads there
    return 'روش ارسال و پرداخت را انتخاب کنید.';
  }

  /** A code that was only written counts with the way on. */
  private _priceNextStep(): Promise<boolean> {
    return this._step === 1 && this._coupon.counts ? this.applyCoupon() : this.quote();
  }

  /** Asks for the price of everything that is chosen. */
  async quote(): Promise<boolean> {
    const { checkout } = this;
    await this._tellCart();
    const isPriced = await checkout.quote();
    // The cart may have changed: the shopper is asked to look at the sums, so there have to be some.
    if (!isPriced && this._step > 0) void checkout.reckon();
    return isPriced;
  }

  previousStep(): void {
    if (this.checkout.busy || this._step === 0) return;
    this._page.blur();
    this._heldUp = undefined;
    this._step = (this._step - 1) as CheckoutStep;
    this.notifyListeners();
  }

  /** What the system's back does: true when the page stays. */
  refusesBack(): boolean {
    const { busy, receipt, hasOpenOperation } = this.checkout;
    // Nobody knows that something is asked for once more.
    if (busy && !this._isHealing) return true;
    const hasSteps = !receipt && !hasOpenOperation && !this.hasNothingToOrder && !needsPhone(this._hub);
    if (this._step === 0 || !hasSteps) return false;
    this.previousStep();
    return true;
  }

  async submit(): Promise<void> {
    if (this.busy) return;
    await this._tellCart();
    if (this.disposed) return;
    const { cartSyncPending: isPending, cartSyncMessage: reason } = this._hub;
    // Otherwise an order that can't leave the phone would look like one without an answer.
    if (isPending) ZvToast.show(this._page.context, reason ?? cartFirst, { kind: 'warning' });
    else await this._sent.submit();
  }

  /** What the shopper has changed of the cart on a page above this one. */
  private async _tellCart(): Promise<void> {
    if (this._hub.cartSyncPending) await this._waitFor(this._hub.syncCart());
  }

  // Addresses

  /** The map of the shop, on which points are chosen. */
  get addressMap(): AddressMapConfig | undefined {
    return AddressMapConfig.fromJson(this.checkout.snapshot.address_map ?? this._hub.bootstrap.address_map);
  }

  changeField(role: AddressRole, key: string, value: string): void {
    const { checkout } = this;
    const before = checkout.choices[role];
    const values: JsonObject = { ...before, [key]: value };
    if (key === 'country' && value !== textForm(before.country)) values.state = '';
    checkout.choose(role === 'billing' ? { billing: values } : { shipping: values });
  }

  changeContact(key: string, value: string): void {
    this._editContact = true;
    this.changeField('billing', key, value);
  }

  showContactFields(): void {
    this._editContact = true;
    this.notifyListeners();
  }

  setDifferentAddress(isDifferent: boolean): void {
    this._addresses.setDifferent(isDifferent);
  }

  async chooseAddress(role: AddressRole): Promise<void> {
    const { context } = this._page;
    const session = this._hub.auth.sessionIdentity;
    const address = await chooseSavedAddress(context.pages, this.addressMap);
    const isWanted = !this.disposed && this._hub.auth.sessionIdentity === session;
    if (!isWanted) return;
    if (address) this._addresses.choose(role, address);
    else await this._addresses.review().catch(() => undefined); // the shop says so when it is asked for a price
  }

  locationOf(role: AddressRole): AddressLocation | undefined {
    return AddressLocation.fromJson(this.checkout.choices.addressLocations[role]);
  }

  async pickLocation(role: AddressRole): Promise<void> {
    const session = this._hub.auth.sessionIdentity;
    const { pages } = this._page.context;
    const point = await pickAddressLocation(pages, this.addressMap, this.locationOf(role));
    const isWanted = !this.disposed && this._hub.auth.sessionIdentity === session;
    if (point && isWanted && !this.checkout.hasOpenOperation) this._setLocation(role, point.toJson());
  }

  clearLocation(role: AddressRole): void {
    this._setLocation(role, null);
  }

  private _setLocation(role: AddressRole, point: JsonObject | null): void {
    this.checkout.choose({ addressLocations: { ...this.checkout.choices.addressLocations, [role]: point } });
  }

  // Delivery and payment

  chooseRate(packageId: string, rate: string): void {
    const { checkout } = this;
    if (checkout.busy) return;
    this._chooseAndReckon({
      shippingMethods: new Map(checkout.choices.shippingMethods).set(packageId, rate),
    });
  }

  choosePaymentMethod(id: string): void {
    if (!this.checkout.busy) this._chooseAndReckon({ paymentMethod: id });
  }

  setNote(text: string): void {
    this.checkout.choose({ customerNote: text });
  }

  writeCoupon(text: string): void {
    this._heldUp = undefined; // half a code is not for the shop
    this._coupon.write(text);
  }

  /** Has the shop reckon with the code in the field; false when there is no price, or none with this code. */
  applyCoupon(): Promise<boolean> {
    return this._coupon.apply();
  }

  removeCoupon(code: string): void {
    this._coupon.removed(code);
    this._chooseAndReckon({ coupons: this.checkout.choices.coupons.filter((other) => other !== code) });
  }

  /** What was chosen has its price, which shows as soon as the shop has told it. */
  private _chooseAndReckon(choices: NewChoices): void {
    this.checkout.choose(choices);
    void this.checkout.reckon();
  }

  acceptTerms(isAccepted: boolean): void {
    this.checkout.acceptTerms(isAccepted);
  }

  // After the order

  /** Asks what has become of the order, or how it stands by now. */
  recover(): Promise<void> {
    return this._sent.follow(() => this.checkout.recover());
  }

  retrySubmission(): Promise<void> {
    return this._sent.follow(() => this.checkout.retrySubmission());
  }

  /** Takes a refused order back to the address, to be put together anew. */
  async revise(): Promise<void> {
    if (!(await this.checkout.reviseRejected()) || this.disposed) return;
    this._step = 0;
    this.notifyListeners();
    // A page that began with the refused order has not seen the book yet.
    await this._addresses.read();
  }

  /** The page on which the order is paid; the shop knows what came of it. */
  pay(): Promise<void> {
    return this._sent.pay();
  }

  reviewCart(): Promise<void> {
    return this._sent.reviewCart();
  }

  showOrders(): Promise<void> {
    return this._sent.showOrders();
  }

  /** Something has happened to the account's orders. */
  renew(): Promise<void> {
    return this._sent.renew();
  }
}
