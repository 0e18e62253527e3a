import type { AppState } from '../../../app-state/app-state.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { type JsonObject, textForm } from '../../../base/json.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import { ZvToast, type ZvToastHandle } from '../../../design/toasts/toast.ts';
import { needsPhone } from '../../account/view/needs-phone.ts';
import { AddressLocation } from '../../addresses/address-location.ts';
import { AddressMapConfig } from '../../addresses/address-map-config.ts';
import type { SavedAddress } from '../../addresses/saved-address.ts';
import type { SavedAddressList } from '../../addresses/saved-address-list.ts';
import { chooseSavedAddress } from '../../addresses/view/choose-saved-address.ts';
import { pickAddressLocation } from '../../addresses/view/pick-address-location.ts';
import type { Order } from '../../orders/order.ts';
import { CheckoutController } from '../checkout-controller.ts';
import { checkoutJournalKey } from '../checkout-journal.ts';
import { SecureCheckoutVault } from '../secure-checkout-vault.ts';
import type { CheckoutPage } from './checkout-page.ts';
import { type AddressRole, ChosenAddresses } from './chosen-addresses.ts';
import { SentOrder } from './sent-order.ts';

export type CheckoutStep = 0 | 1 | 2;
const lastStep = 2;

/** A choice that the next step needs, and the field where it is made. */
interface Gap {
  readonly field: string;
  readonly message: string;
}

/**
 * What belongs to the checkout's page: the way through its steps, and what the shopper does in them. Everything that
 * counts for the order is in its `checkout`.
 */
export class CheckoutScreenState extends ChangeNotifier {
  readonly checkout: Readonly<CheckoutController>;
  private readonly _page: CheckoutPage;
  private readonly _hub: AppState;
  private readonly _addresses: ChosenAddresses;
  private readonly _sent: SentOrder;
  private _step: CheckoutStep = 0;
  private _editContact = false;
  private _couponText = '';
  /** Tells what the last attempt to go on lacked. */
  private _warning: ZvToastHandle | undefined;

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
      clock: auth.shopClock,
    });
    const notify = () => this.notifyListeners();
    this.checkout.addListener(notify);
    this._addresses = new ChosenAddresses(page.hub, this.checkout);
    this._sent = new SentOrder(page, this.checkout, notify);
  }

  /** The shop is asked for what the next step needs: its buttons wait. */
  get busy(): boolean {
    return this.checkout.busy || (this.isReadingBook && this._addresses.missing !== undefined);
  }

  /** Something was not read for want of the shop. */
  get isCutOff(): boolean {
    return this.checkout.isCutOff || (this._addresses.isCutOff && !this.checkout.operation);
  }

  get step(): CheckoutStep {
    return this._step;
  }

  /** Which address is the usual one is not known yet. */
  get isReadingBook(): boolean {
    return this._addresses.isAwaited;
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
    return this._couponText;
  }

  get savedAddressesEnabled(): boolean {
    return this._hub.capability('native_saved_addresses');
  }

  get addressLocationsEnabled(): boolean {
    return this._hub.capability('native_address_locations');
  }

  async initialize(): Promise<void> {
    const book = this._addresses.ask();
    await this.checkout.initialize();
    await this._readBook(book);
  }

  /** Asks again for what could not be read, without a word until it is there. */
  async heal(): Promise<void> {
    if (this.checkout.isCutOff) await this._sent.renew();
    await this._readBook();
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
    if (this.busy || (this._step === 0 && !this._page.validate())) return;
    const gap = this._step === 0 ? this._missingAddress : this._missingChoice;
    if (gap) {
      this._warn(gap.message);
      this._page.leadTo(gap.field);
      return;
    }
    this._page.blur();
    if (!(await this.quote()) || this.disposed) return;
    this._step = Math.min(this._step + 1, lastStep) as CheckoutStep;
    this.notifyListeners();
  }

  private get _missingAddress(): Gap | undefined {
    const { missing: field } = this._addresses;
    if (!this.savedAddressesEnabled || !field) return undefined;
    return { field, message: 'نشانی را انتخاب کنید.' };
  }

  private get _missingChoice(): Gap | undefined {
    const { offer, paymentMethod, shippingMethods } = this.checkout;
    const parcel = offer.packages.find(({ id }) => !shippingMethods.has(id));
    if (!parcel && paymentMethod !== '') return undefined;
    const field = parcel ? `package.${parcel.id}` : 'payment';
    return { field, message: 'روش ارسال و پرداخت را انتخاب کنید.' };
  }

  /** Asks for the price of everything that is chosen. */
  async quote(): Promise<boolean> {
    const { checkout } = this;
    const { coupons } = checkout;
    this._warning?.dismiss(); // it speaks of what was chosen before
    if (!(await checkout.quote())) return false;
    const refused = coupons.filter((code) => !this._isApplied(code));
    if (refused.length > 0) this._warn(`کد تخفیف «${refused.join('، ')}» برای این سفارش پذیرفته نشد.`);
    return true;
  }

  private _warn(message: string): void {
    this._warning = ZvToast.show(this._page.context, message, { kind: 'warning' });
  }

  previousStep(): void {
    if (this.checkout.busy || this._step === 0) return;
    this._page.blur();
    this._step = (this._step - 1) as CheckoutStep;
    this.notifyListeners();
  }

  /** What the system's back does: true when the page stays. */
  refusesBack(): boolean {
    const { busy, operation, receipt } = this.checkout;
    if (busy) return true;
    if (this._step === 0 || operation || receipt || needsPhone(this._hub)) return false;
    this.previousStep();
    return true;
  }

  // Addresses

  /** The map of the shop, on which points are chosen. */
  get addressMap(): AddressMapConfig | undefined {
    return AddressMapConfig.fromJson(this.checkout.offer.addressMap ?? this._hub.bootstrap.address_map);
  }

  changeField(role: AddressRole, key: string, value: string): void {
    const { checkout } = this;
    const values: JsonObject = { ...checkout[role], [key]: value };
    if (key === 'country' && value !== textForm(checkout[role].country)) values.state = '';
    checkout.choose({ [role]: values });
  }

  changeContact(key: string, value: string): void {
    this._editContact = true;
    this.changeField('billing', key, value);
  }

  showContactFields(): void {
    this._editContact = true;
    this.notifyListeners();
    this._page.leadTo('contact');
  }

  setDifferentAddress(isDifferent: boolean): void {
    this._addresses.setDifferent(isDifferent);
  }

  async chooseAddress(role: AddressRole): Promise<void> {
    const { context } = this._page;
    const session = this._hub.auth.sessionIdentity;
    const address = await chooseSavedAddress(context.pages, this.addressMap);
    const isWanted = !this.disposed && this._hub.auth.sessionIdentity === session;
    if (address && isWanted) this._addresses.choose(role, address);
  }

  locationOf(role: AddressRole): AddressLocation | undefined {
    return AddressLocation.fromJson(this.checkout.addressLocations[role]);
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
    const { addressLocations } = this.checkout;
    this.checkout.choose({ addressLocations: { ...addressLocations, [role]: point } });
  }

  private async _readBook(book?: Promise<SavedAddressList>): Promise<void> {
    await this._addresses.read(book);
    this.notifyListeners();
  }

  // Delivery and payment

  chooseRate(packageId: string, rate: string): void {
    const { checkout } = this;
    if (checkout.busy) return;
    checkout.choose({ shippingMethods: new Map(checkout.shippingMethods).set(packageId, rate) });
  }

  choosePaymentMethod(id: string): void {
    if (!this.checkout.busy) this.checkout.choose({ paymentMethod: id });
  }

  setNote(text: string): void {
    this.checkout.choose({ customerNote: text });
  }

  writeCoupon(text: string): void {
    this._couponText = text;
    this.notifyListeners();
  }

  /** Has the shop reckon with the code in the field. True when it takes it. */
  async applyCoupon(): Promise<boolean> {
    const { checkout } = this;
    const code = this._couponText.trim();
    if (code === '' || checkout.busy) return false;
    checkout.choose({ coupons: [...new Set([...checkout.coupons, code])] });
    return (await this.quote()) && this._isApplied(code);
  }

  /** The shop has a way of its own to write a code. */
  private _isApplied(code: string): boolean {
    return this.checkout.coupons.some((taken) => taken.toLowerCase() === code.toLowerCase());
  }

  removeCoupon(code: string): void {
    const { coupons } = this.checkout;
    this.checkout.choose({ coupons: coupons.filter((other) => other !== code) });
  }

  acceptTerms(isAccepted: boolean): void {
    this.checkout.acceptTerms(isAccepted);
  }

  // The order

  /** The placed order, once there is a receipt. */
  get order(): Order | undefined {
    return this._sent.order;
  }

  /** She is paying, or the shop has not told yet what came of it. */
  get isPaymentOpen(): boolean {
    return this._sent.isPaymentOpen;
  }

  submit(): Promise<void> {
    return this._sent.submit();
  }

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
    await this._readBook(); // a page that began with the refused order has not seen it yet
  }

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
  async renew(): Promise<void> {
    await this._sent.renew();
    if (this.isReadingBook) await this._readBook(); // the checkout itself may have come only now
  }
}
