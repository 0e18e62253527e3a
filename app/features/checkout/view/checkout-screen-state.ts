import type { AppState } from '../../../app-state/app-state.ts';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { type JsonObject, objectList, objectMap, textForm } from '../../../base/json.ts';
import { PassLoop } from '../../../base/pass-loop.ts';
import { isPassing } from '../../../data/passing-failure.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { needsPhone } from '../../account/view/needs-phone.ts';
import { AddressLocation } from '../../addresses/address-location.ts';
import { AddressMapConfig } from '../../addresses/address-map-config.ts';
import type { SavedAddress } from '../../addresses/saved-address.ts';
import { SavedAddressRepository } from '../../addresses/saved-address-repository.ts';
import { chooseSavedAddress } from '../../addresses/view/choose-saved-address.ts';
import { pickAddressLocation } from '../../addresses/view/pick-address-location.ts';
import { Order } from '../../orders/order.ts';
import type { ProductContext } from '../../product-actions/view/product-context.ts';
import { isSameCode, type NewChoices } from '../checkout-choices.ts';
import { CheckoutController } from '../checkout-controller.ts';
import { checkoutJournalKey } from '../journaled-order.ts';
import { SecureCheckoutVault } from '../secure-checkout-vault.ts';
import { payOrder } from './pay-order.ts';

const addressRoles = ['billing', 'shipping'] as const;
export type AddressRole = (typeof addressRoles)[number];

export type CheckoutStep = 0 | 1 | 2;
const lastStep = 2;

/** For so many milliseconds the shopper still waits for a way on of which she has read that the shop is out of reach. */
const patience = 10_000;

export interface CheckoutPage {
  readonly hub: AppState;
  readonly context: ProductContext;
  /** Checks the address form and shows what is wrong; false also when there is none. */
  validate(): boolean;
  /** Leads to a field of the step. */
  leadTo(field: string): void;
  /** The shopper has finished writing. */
  blur(): void;
  /** Leads down to the tabs, past all pages between. */
  leave(): void;
  /** Shows the order that was placed last. */
  readonly followsOrder?: boolean | undefined;
}

/** What belongs to the checkout's page. Everything that counts for the order is in its `checkout`. */
export class CheckoutScreenState extends ChangeNotifier {
  readonly checkout: Readonly<CheckoutController>;
  private readonly _page: CheckoutPage;
  private readonly _hub: AppState;
  private _hasBegun = false;
  /** The reading of the address book that is under way; whether the choices fit the book by its end. */
  private _bookRead: Promise<boolean> | undefined;
  private _isBookRead = false;
  /** The address book is missing because the shop was out of reach or busy. */
  private _lacksBook = false;
  private _isWaiting = false;
  private _step: CheckoutStep = 0;
  /** The way on was pressed, and the shop could not be asked: when, and for which choices. */
  private _heldUp: { readonly at: number; readonly generation: number } | undefined;
  private _selectedAddresses: ReadonlyMap<AddressRole, SavedAddress> = new Map();
  private _editContact = false;
  private _couponText = '';
  private _refusedCoupon: string | undefined;
  /** She waits for what the shop says to the code in the field. */
  private _isApplying = false;
  /** The receipt as it was when she came back from paying. */
  private _paidReceipt: JsonObject | undefined;
  private _isHealing = false;
  private readonly _news = new PassLoop(async () => void (await this.checkout.follow()));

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
      onCodesRefused: (codes) => this._codesRefused(codes),
      clock: auth.shopClock,
    });
    this.checkout.addListener(() => this.notifyListeners());
  }

  /** What can be ordered is on its way, or about to be asked for. */
  get isLoading(): boolean {
    return !this._hasBegun || (this.checkout.busy && !this._isHealing);
  }

  /** Something has failed for want of the shop, or the shop has not told yet what it knows of a payment. */
  get isCutOff(): boolean {
    return this.checkout.isCutOff || this._lacksBook || this.isPaymentOpen;
  }

  /** She may have paid, and the shop has not told yet. */
  get isPaymentOpen(): boolean {
    const { receipt } = this.checkout;
    return receipt !== undefined && receipt === this._paidReceipt;
  }

  /** The shop is asked for what the next step needs: the buttons wait. */
  get busy(): boolean {
    return this._isWaiting || this.checkout.busy;
  }

  /** Which address is the usual one is not known yet. */
  get isReadingBook(): boolean {
    return this._bookRead !== undefined && !this._isHealing;
  }

  get step(): CheckoutStep {
    return this._step;
  }

  /** The placed order, once there is a receipt. */
  get order(): Order | undefined {
    const { receipt } = this.checkout;
    return receipt && Order.ofReceipt(receipt);
  }

  /** The addresses of the book that were chosen on this page, or were there from the start. */
  get selectedAddresses(): ReadonlyMap<AddressRole, SavedAddress> {
    return this._selectedAddresses;
  }

  /** The contact details show as fields, not as they will be printed. */
  get editContact(): boolean {
    return this._editContact;
  }

  get couponText(): string {
    return this._couponText;
  }

  /** The code that the shop did not take, until another one is written. */
  get refusedCoupon(): string | undefined {
    return this._refusedCoupon;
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
    await this._readBook();
  }

  /** Asks again for what is missing, without a word until it is there. */
  async heal(): Promise<void> {
    if (this.isPaymentOpen) {
      await this._lookAtPayment();
      return;
    }
    // Who has chosen something else since has to press anew.
    const press = this._heldUp?.generation === this.checkout.generation ? this._heldUp : undefined;
    this._isHealing = true;
    await this._followOrder(() => this.checkout.heal({ stillHolds: press !== undefined }));
    if (!this._isBookRead) await this._readBook();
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
    if (!(await this._quoteWithCoupon()) || this.disposed) return false;
    this._step = Math.min(this._step + 1, lastStep) as CheckoutStep;
    this.notifyListeners();
    return true;
  }

  /** Asks for the price of everything that is chosen. */
  async quote(): Promise<boolean> {
    const { checkout } = this;
    const isPriced = await checkout.quote();
    // The cart may have changed: the shopper is asked to look at the sums, so there have to be some.
    if (!isPriced && this._step > 0) void checkout.reckon();
    return isPriced;
  }

  previousStep(): void {
    if (this.checkout.busy || this._step === 0) return;
    this._page.blur();
    this._step = (this._step - 1) as CheckoutStep;
    this.notifyListeners();
  }

  /** What the system's back does: true when the page stays. */
  refusesBack(): boolean {
    const { busy, receipt, hasOpenOperation } = this.checkout;
    // Nobody knows that something is asked for once more.
    if (busy && !this._isHealing) return true;
    if (this._step === 0 || receipt || hasOpenOperation || needsPhone(this._hub)) return false;
    this.previousStep();
    return true;
  }

  async submit(): Promise<void> {
    const { checkout, _page: page } = this;
    const toast = checkout.canSubmit
      ? ZvToast.show(page.context, 'در حال ثبت سفارش…', { kind: 'loading', key: 'checkout-submit' })
      : undefined;
    try {
      await checkout.submit();
      if (checkout.receipt) {
        toast?.update('سفارش ثبت شد.', 'success');
        await this._ordered();
      } else if (checkout.rejection) toast?.update('سفارش ثبت نشد. جزئیات را بررسی کنید.', 'error');
      else if (checkout.operation) toast?.update('نتیجه ثبت سفارش را بررسی کنید.', 'warning');
      else toast?.dismiss();
    } finally {
      if (!page.context.mounted) toast?.dismiss();
    }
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
    const { checkout } = this;
    if (isDifferent) {
      checkout.choose({ differentAddress: true });
      return;
    }
    this._selectedAddresses = new Map([...this._selectedAddresses].filter(([role]) => role !== 'shipping'));
    const { shipping: _, ...addressSelection } = checkout.choices.addressSelection;
    checkout.choose({ differentAddress: false, addressSelection });
  }

  async chooseAddress(role: AddressRole): Promise<void> {
    const { context } = this._page;
    const session = this._hub.auth.sessionIdentity;
    const address = await chooseSavedAddress(context.pages, this.addressMap);
    if (!address || this.disposed || this._hub.auth.sessionIdentity !== session) return;
    this._showAddress(role, address);
    const { checkout } = this;
    checkout.choose({
      addressSelection: { ...checkout.choices.addressSelection, [role]: address.selection },
    });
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
    this._couponText = text;
    this._refusedCoupon = undefined;
    this.notifyListeners();
  }

  /** Has the shop reckon with the code in the field; false when there is no price, or none with this code. */
  async applyCoupon(): Promise<boolean> {
    const { checkout } = this;
    const code = this._couponText.trim();
    if (code === '' || checkout.busy) return false;
    const { coupons } = checkout.choices;
    if (!coupons.some((known) => isSameCode(known, code))) checkout.choose({ coupons: [...coupons, code] });
    this._refusedCoupon = undefined;
    this._isApplying = true;
    const isPriced = await this.quote();
    this._isApplying = false;
    if (!isPriced || this.disposed) return false;
    if (this._refusedCoupon === undefined) return true;
    this._page.leadTo('coupon');
    return false;
  }

  /** The code in the field is told there to who has asked for it; nobody looks there for any other one. */
  private _codesRefused(codes: readonly string[]): void {
    const isWritten = (code: string) => isSameCode(code, this._couponText);
    if (codes.some(isWritten)) this._refusedCoupon = this._couponText.trim();
    const others = this._isApplying ? codes.filter((code) => !isWritten(code)) : codes;
    for (const code of others)
      ZvToast.show(this._page.context, `کد تخفیف «${code}» برای این سفارش پذیرفته نشد.`, { kind: 'warning' });
  }

  removeCoupon(code: string): void {
    // Otherwise the way on would take it up again.
    if (isSameCode(code, this._couponText)) this._couponText = '';
    this._chooseAndReckon({ coupons: this.checkout.choices.coupons.filter((other) => other !== code) });
  }

  /** The price for the way on. What stands in the field counts, unless the shopper knows that it is refused. */
  private _quoteWithCoupon(): Promise<boolean> {
    const counts = this._couponText.trim() !== '' && this._refusedCoupon === undefined;
    return this._step === 1 && counts ? this.applyCoupon() : this.quote();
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
    return this._followOrder(() => this.checkout.recover());
  }

  retrySubmission(): Promise<void> {
    return this._followOrder(() => this.checkout.retrySubmission());
  }

  /** Takes a refused order back to the address, to be put together anew. */
  async revise(): Promise<void> {
    if (!(await this.checkout.reviseRejected()) || this.disposed) return;
    this._step = 0;
    this.notifyListeners();
    // A page that began with the refused order has not seen the book yet.
    await this._readBook();
  }

  /** The page on which the order is paid; the shop knows what came of it. */
  async pay(): Promise<void> {
    const { order } = this;
    if (!order || !(await payOrder(this._page.context, order))) return;
    this._paidReceipt = this.checkout.receipt;
    this.notifyListeners();
    await this._lookAtPayment();
  }

  async reviewCart(): Promise<void> {
    await this._finishReceipt();
    await this._hub.syncCart();
    if (this._isLeft) return;
    this._hub.selectTab(StoreTab.cart);
    this._page.leave();
  }

  async showOrders(): Promise<void> {
    await this._finishReceipt();
    if (!this._isLeft) this._page.context.pages.replace({ kind: 'orders' }, { underOwnName: true });
  }

  /** The way on stays open on a phone that can't forget the receipt: the next checkout shows it once more. */
  private _finishReceipt(): Promise<void> {
    return this.checkout.finishReceipt().catch(() => undefined);
  }

  /** The page is gone, or on its way out: what lies on top by now is another one. */
  private get _isLeft(): boolean {
    return this.disposed || !this._page.context.mounted;
  }

  /** Something has happened to the account's orders. */
  renew(): Promise<void> {
    return this._news.request();
  }

  private async _lookAtPayment(): Promise<void> {
    if (await this.checkout.follow()) this._paidReceipt = undefined;
    this.notifyListeners();
  }

  private async _followOrder(ask: () => Promise<void>): Promise<void> {
    const wasPlaced = this.checkout.receipt !== undefined;
    await ask();
    if (!wasPlaced && this.checkout.receipt) await this._ordered();
  }

  /** What was ordered has left the cart, and stands among the orders. */
  private async _ordered(): Promise<void> {
    await this._hub.syncCart();
    this._hub.auth.accountInvalidated('order.updated');
  }

  /** What the address step still needs; the form itself says what is wrong in it. */
  private async _missingAddress(): Promise<string | undefined> {
    if (!this._page.validate()) return '';
    if (!this.savedAddressesEnabled || this._hasAddresses) return undefined;
    // The usual address may stand in the book: nobody has to choose before it was read.
    const isRead = this._isBookRead || (await this._waitFor(this._readBook()));
    if (this._hasAddresses) return undefined;
    this._page.leadTo(this._selectedAddresses.has('billing') ? 'shipping' : 'billing');
    return isRead ? 'نشانی را انتخاب کنید.' : 'دریافت نشانی‌ها انجام نشد. اتصال را بررسی کنید.';
  }

  private get _hasAddresses(): boolean {
    const roles: readonly AddressRole[] = this.checkout.choices.differentAddress ? addressRoles : ['billing'];
    return roles.every((role) => this._selectedAddresses.has(role));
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

  private _showAddress(role: AddressRole, address: SavedAddress): void {
    this._selectedAddresses = new Map(this._selectedAddresses).set(role, address);
  }

  private _setLocation(role: AddressRole, point: JsonObject | null): void {
    this.checkout.choose({ addressLocations: { ...this.checkout.choices.addressLocations, [role]: point } });
  }

  /** Brings the kept choices in line with the address book as it is now; false when it could not be read. */
  private async _readBook(): Promise<boolean> {
    const { checkout } = this;
    // A checkout that could not be loaded says why, and begins anew.
    const isLoaded = Object.keys(checkout.snapshot).length > 0;
    if (this.disposed || !isLoaded || !this.savedAddressesEnabled || checkout.hasOpenOperation) return false;
    this._lacksBook = false;
    this._bookRead ??= this._matchAddresses()
      // Without the book the choices stay as they are, and the next step reads it again.
      .then(
        () => true,
        (error: unknown) => {
          this._lacksBook = isPassing(error);
          return false;
        },
      )
      .finally(() => {
        this._bookRead = undefined;
        this.notifyListeners();
      });
    this.notifyListeners();
    this._isBookRead = await this._bookRead;
    return this._isBookRead;
  }

  private async _matchAddresses(): Promise<void> {
    const { auth, platform } = this._hub;
    const book = await new SavedAddressRepository(auth, platform.secureStore).list();
    if (this.disposed) return;
    const addressSelection = { ...this.checkout.choices.addressSelection };
    let hasChanged = false;
    for (const role of addressRoles) {
      const stored = objectMap(addressSelection[role]);
      const known = book.byId(stored.id);
      const isChosen = this._selectedAddresses.has(role);
      if (known && known.revision === stored.revision) {
        if (!isChosen) this._showAddress(role, known);
      } else if (isChosen) continue;
      else if (Object.keys(stored).length > 0) {
        delete addressSelection[role];
        hasChanged = true;
      } else if (role === 'billing') {
        const usual = book.byId(book.defaults.billing_id);
        if (!usual) continue;
        this._showAddress(role, usual);
        addressSelection.billing = usual.selection;
        hasChanged = true;
      }
    }
    if (hasChanged) this.checkout.choose({ addressSelection });
  }
}
