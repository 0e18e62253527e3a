import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import { Generation } from '../../base/generation.ts';
import { parseInstant } from '../../base/instant.ts';
import {
  type JsonObject,
  type JsonValue,
  objectList,
  objectMap,
  parseObject,
  textForm,
} from '../../base/json.ts';
import { onceMore } from '../../base/once-more.ts';
import { requestUuid } from '../../base/uuid.ts';
import { NotStored } from '../../data/not-stored.ts';
import { isPassing } from '../../data/passing-failure.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { neverArrived } from '../../data/session/never-arrived.ts';
import {
  addressRecord,
  type CheckoutChoices,
  keptOrder,
  mergedCoupons,
  type NewChoices,
  offeredRates,
  orderRecord,
  pricedChoices,
  quoteRequest,
} from './checkout-choices.ts';
import { CheckoutItem } from './checkout-item.ts';
import { awaitsPayment } from './journaled-order.ts';
import { isFilled, isRejection, type OrderOperation, rejectionRecord } from './order-operation.ts';
import type { CheckoutVault } from './secure-checkout-vault.ts';

export interface CheckoutControllerOptions {
  /** The points of the addresses on the map belong to the order. */
  readonly addressLocationsEnabled: boolean;
  /** Addresses are chosen from the account's book. */
  readonly savedAddressesEnabled: boolean;
  /** The account's way to the checkout of the shop. */
  readonly request: (method: string, path: string, options?: { body?: JsonValue }) => Promise<JsonObject>;
  readonly vault: CheckoutVault;
  /** Shows the order that was placed last. Without this, one whose receipt was seen stands in nobody's way. */
  readonly followsOrder?: boolean;
  readonly clock?: Clock;
}

const notLoaded = 'دریافت اطلاعات خرید انجام نشد. اتصال را بررسی کنید.';
const unanswered = 'پاسخ ثبت سفارش دریافت نشد. نتیجه همین درخواست را بررسی کنید.';

/**
 * One checkout of the signed-in account, from the first look at the sums to the receipt. An order is recorded on
 * the phone before it is sent: if its answer gets lost, the shop is asked what has become of it, and nothing is
 * ordered twice.
 */
export class CheckoutController extends ChangeNotifier implements CheckoutChoices {
  readonly addressLocationsEnabled: boolean;
  readonly savedAddressesEnabled: boolean;
  readonly request: CheckoutControllerOptions['request'];
  readonly vault: CheckoutVault;

  // What the shopper chooses, by `choose`.
  readonly billing: JsonObject = {};
  readonly shipping: JsonObject = {};
  readonly addressLocations: JsonObject = {};
  readonly addressSelection: JsonObject = {};
  readonly shippingMethods: ReadonlyMap<string, string> = new Map();
  readonly coupons: readonly string[] = [];
  readonly paymentMethod: string = '';
  readonly customerNote: string = '';
  readonly differentAddress: boolean = false;
  /** Views write this: the offer holds whether the terms are accepted or not. */
  termsAccepted = false;

  // How the checkout stands. Views read it.
  /** The goods, the sums and all that can be chosen, as the shop has told last. */
  snapshot: JsonObject = {};
  busy = false;
  message: string | undefined;
  /** What was asked last is missing because the shop was out of reach or busy. */
  isCutOff = false;
  quoteId: string | undefined;
  /** Milliseconds since 1970. */
  quoteExpiresAt: number | undefined;
  operation: OrderOperation | undefined;
  /** The answer with the order; the phone itself does not keep it. */
  receipt: JsonObject | undefined;
  rejection: OrderOperation | undefined;
  /** The shop has never heard of the order: the way on is to send it again. */
  neverArrived = false;
  /** Rises when what was asked before no longer fits. */
  generation = 0;

  private readonly _clock: Clock;
  private readonly _followsOrder: boolean;
  /** What is asked or sent now comes before anything is known of the order. */
  private _isFirstRequest = false;
  /** The last order, when its receipt was seen: it is kept until another one takes its place. */
  private _seenOrder: OrderOperation | undefined;
  /** Of the present order, here or in an earlier run: the shop has taken it. */
  private _isReceiptShown = false;
  /** Of the last order whose receipt was seen: there is nothing left to pay. */
  private _isSettled = false;
  /** Hundreds of lines are read once, not for every look at them. */
  private _review:
    | { readonly told: JsonValue | undefined; readonly items: readonly CheckoutItem[] | undefined }
    | undefined;
  /** The choices for which the shop has told the sums of the snapshot. */
  private _priced: string | undefined;
  private readonly _quotes = new Generation();
  private readonly _outcomes = new Generation();
  private _isReckoning = false;
  private _quoteTimer: Timer | undefined;
  private _cartRefreshNeeded = false;
  private _serverCoupons: ReadonlySet<string> = new Set();
  /** Until then nothing may be written over the journal: it could hold an order on its way. */
  private _journalRead = false;
  private _finishing = false;
  private _hasUnsavedChoices = false;

  constructor(options: CheckoutControllerOptions) {
    super();
    this.addressLocationsEnabled = options.addressLocationsEnabled;
    this.savedAddressesEnabled = options.savedAddressesEnabled;
    this.request = options.request;
    this.vault = options.vault;
    this._clock = options.clock ?? systemClock;
    this._followsOrder = options.followsOrder ?? false;
  }

  get quoteValid(): boolean {
    const { quoteId, quoteExpiresAt } = this;
    return quoteId !== undefined && quoteExpiresAt !== undefined && quoteExpiresAt > this._clock.now();
  }

  /** The sums are those of everything that is chosen now. */
  get isReckoned(): boolean {
    return this._priced === pricedChoices(this);
  }

  get reviewItems(): readonly CheckoutItem[] | undefined {
    const { items } = this.snapshot;
    if (this._review?.told !== items)
      this._review = { told: items, items: CheckoutItem.parseSnapshot(items) };
    return this._review?.items;
  }

  get hasReviewItems(): boolean {
    return this.reviewItems !== undefined;
  }

  get canSubmit(): boolean {
    return !this.busy && !this.hasOpenOperation && !this.receipt && this.hindrance === undefined;
  }

  /** What is still in the way of the order: there is no valid offer, the shop has objections, or the terms. */
  get hindrance(): 'offer' | 'issues' | 'terms' | undefined {
    const { issues, terms } = this.snapshot;
    if (!this.quoteValid || !this.hasReviewItems) return 'offer';
    if (objectList(issues).length > 0) return 'issues';
    return objectMap(terms).required === true && !this.termsAccepted ? 'terms' : undefined;
  }

  get canRevise(): boolean {
    return !this.busy && this.hasOpenOperation && this.rejection !== undefined;
  }

  /** An order was sent, or was to be sent, and there is no receipt yet. */
  get hasOpenOperation(): boolean {
    return this.operation !== undefined && this.receipt === undefined;
  }

  /** The shop has taken the order: there is a receipt, or the shopper has seen one before. */
  get isPlaced(): boolean {
    return this.receipt !== undefined || (this.hasOpenOperation && this._isReceiptShown && !this.rejection);
  }

  /** What has become of the order is for the shopper to find out: no answer came, one that leaves it open, or a refusal. */
  get isUnsettled(): boolean {
    return this.hasOpenOperation && !this.isPlaced && !this._isFirstRequest;
  }

  /** Takes up what an earlier run has left: first of all an order whose outcome is open. */
  async initialize(): Promise<void> {
    if (this.busy) return;
    this._isFirstRequest = true;
    await this._run(false, () => this._begin());
  }

  /** Asks again for what the shop could not be asked for. Until it is there, what is shown stays as it is. */
  async heal(): Promise<void> {
    if (this.busy || !this.isCutOff) return;
    if (this.operation) await this.follow();
    else if (isFilled(this.snapshot)) await this._renewOffer();
    else await this._run(false, () => this._begin(), true);
  }

  /** Asks what the order would cost with all choices. True when the shop has made an offer that still fits them. */
  async quote(): Promise<boolean> {
    if (this.busy || this.hasOpenOperation || this.disposed) return false;
    this._dropQuote();
    const { generation } = this;
    const isStale = () => generation !== this.generation;
    let hasQuote = false;
    await this._run(false, async () => {
      if (!this._journalRead) await this._readJournal();
      if (this.hasOpenOperation) return;
      try {
        if (this._cartRefreshNeeded) await this._refreshCart(isStale);
        if (isStale()) return;
        await this._save();
        const reply = await this._askQuote();
        if (isStale()) return;
        this._takeQuote(reply);
        hasQuote = true;
      } catch (error) {
        const isCartChange =
          error instanceof AuthFailure && error.status === 409 && error.body.code === 'cart_changed';
        if (!isCartChange || isStale()) throw error;
        this._cartRefreshNeeded = true;
        this.termsAccepted = false;
        await this._refreshCart(isStale);
        if (isStale()) return;
        this.message = 'سبد خرید به‌روز شد. مبلغ و تعدادها را بررسی کنید و دوباره ادامه دهید.';
      }
    });
    return hasQuote;
  }

  /** Has the sums follow the choices while the shopper goes on choosing. What is wrong is told by the next `quote`. */
  async reckon(): Promise<void> {
    if (this._isReckoning) return;
    this._isReckoning = true;
    let goesOn = true;
    while (goesOn && !this.isReckoned && !this.busy && !this.hasOpenOperation && !this.disposed) {
      const { generation } = this;
      goesOn = await this._reckon().catch(() => generation !== this.generation);
    }
    this._isReckoning = false;
  }

  /** Orders what the shopper has reviewed, or says why that can't be done. */
  async submit(): Promise<void> {
    if (!this.canSubmit) {
      this._explainRefusal();
      return;
    }
    this._quoteTimer?.cancel();
    this._isFirstRequest = true;
    await this._run(true, async () => {
      const operation = Object.freeze({
        operation_id: requestUuid(),
        quote_id: this.quoteId ?? null,
        terms_accepted: this.termsAccepted,
      });
      this.operation = operation;
      this._isReceiptShown = false;
      try {
        // Nothing leaves the phone before the phone would remember it.
        await this._save();
      } catch (error) {
        this.operation = undefined;
        this._watchExpiry(this._clock.now());
        throw error;
      }
      await this._send(operation);
    });
  }

  /** Asks the shop what has become of the order. */
  async recover(): Promise<void> {
    const { operation } = this;
    if (this.busy || !operation) return;
    await this._run(true, () => this._readOutcome(operation));
  }

  /**
   * Asks how the order stands, without a word until the shop has told. False when there is still something to learn:
   * the shop could not be asked, or is asked once more at this very moment.
   */
  async follow(): Promise<boolean> {
    const { operation, receipt: before } = this;
    if (this.busy || !operation) return false;
    const asked = this._askOutcome(operation);
    const run = this._outcomes.join();
    try {
      const reply = await asked;
      if (run.stale || this.busy || this.disposed) return false;
      if (before) {
        const isOurs = reply.operation_id === operation.operation_id && isFilled(reply.order);
        if (isOurs) this._takeReceipt(reply);
        this.isCutOff = false;
        this.notifyListeners();
        this._noteReceipt();
      } else await this._run(true, () => this._accept(reply), true);
    } catch (error) {
      if (run.stale || this.busy || this.disposed) return false;
      this._outcomeFailed(error);
      this.isCutOff = isPassing(error);
      if (!before && !this.isCutOff) this._explain(error, true);
      this.notifyListeners();
    }
    return !this.isCutOff;
  }

  /** Sends the same order again, under its id. */
  async retrySubmission(): Promise<void> {
    const { operation } = this;
    if (this.busy || !operation || this.receipt || this.rejection) return;
    await this._run(true, async () => {
      await this._save().catch(() => undefined); // the phone remembers it since it was sent first
      await this._send(operation);
    });
  }

  /** Lets go of an order that the shop has refused and begins anew. False when the phone could not forget it. */
  async reviseRejected(): Promise<boolean> {
    if (!this.canRevise || this.disposed) return false;
    let isRevised = false;
    await this._run(false, async () => {
      await this._save(false);
      isRevised = true;
      this._dropQuote();
      this.operation = undefined;
      this.rejection = undefined;
      this.termsAccepted = false;
      this.generation++;
      this.snapshot = {};
      if (this.disposed) return;
      const reply = await this.request('GET', '/checkout');
      if (!this.disposed) this._takeSnapshot(reply, true);
    });
    return isRevised;
  }

  /** The shopper finds the order elsewhere from now on: the phone forgets it. Fails when it can't. */
  async finishReceipt(): Promise<void> {
    if (!this.receipt) return;
    this._finishing = true;
    try {
      await this.vault.write('{}');
      this.operation = undefined;
      this._seenOrder = undefined;
    } finally {
      this._finishing = false;
    }
  }

  /** The shopper chooses something anew: what the shop has offered holds no longer. */
  choose(choices: NewChoices): void {
    this._keep(choices);
    if (this.hasOpenOperation || this.disposed) return;
    this._hasUnsavedChoices = true;
    this.generation++;
    this._dropQuote();
    this.termsAccepted = false;
    this.message = undefined;
    this.isCutOff = false;
    this.notifyListeners();
  }

  /** The shopper was away, and it is `now` or earlier: timers stand still while a phone sleeps. */
  comeBack(now: number): void {
    if (!this.busy && !this.hasOpenOperation) this._watchExpiry(now);
  }

  /** Whoever only looks elsewhere finds all that she has written when she comes back. */
  keepChoices(): void {
    const isOpen = this._journalRead && !this.busy && !this.operation;
    if (isOpen && this._hasUnsavedChoices) this._save().catch(() => undefined); // then she writes it again
  }

  override dispose(): void {
    this.keepChoices();
    this.generation++;
    this._quoteTimer?.cancel();
    super.dispose();
  }

  /** The one hand that writes the choices. */
  private _keep(choices: NewChoices): void {
    Object.assign(this, choices);
  }

  /**
   * One thing at a time. `uncertain` work may have reached the shop when it fails. `quietly` leaves the message of an
   * earlier failure in sight until there is something else to say.
   */
  private async _run(uncertain: boolean, work: () => Promise<void>, quietly = false): Promise<void> {
    this.busy = true;
    this.isCutOff = false;
    if (!quietly) this.message = undefined;
    this.notifyListeners();
    try {
      await work().catch((error: unknown) => this._failed(error, uncertain));
    } finally {
      this.busy = false;
      this._isFirstRequest = false;
      this.notifyListeners();
      this._noteReceipt();
    }
  }

  /** Only what the page has shown was seen: a phone that dies before that shows the receipt next time. */
  private _noteReceipt(): void {
    const isKept = this.operation !== undefined && !this._finishing;
    if (!this.receipt || !isKept || this.disposed) return;
    const isSettled = !awaitsPayment(objectMap(this.receipt.payment));
    if (this._isReceiptShown && isSettled === this._isSettled) return;
    this._isReceiptShown = true;
    this._isSettled = isSettled;
    this._save().catch(() => undefined); // then it is shown once more
  }

  private async _failed(error: unknown, uncertain: boolean): Promise<void> {
    if (this.disposed) return;
    this.isCutOff = isPassing(error);
    const isRefusal = error instanceof AuthFailure && [400, 409, 422].includes(error.status);
    if (isRefusal && this._isRejected(error.body)) {
      const record = this._recordRejection({ ...error.body, message: error.message });
      await record.catch((failure: unknown) => this._explain(failure, true));
    } else this._explain(error, uncertain);
  }

  private _explain(error: unknown, uncertain: boolean): void {
    if (this.disposed) return;
    const isTold = error instanceof AuthFailure || error instanceof NotStored;
    this.message = isTold ? error.message : uncertain ? unanswered : notLoaded;
  }

  private _explainRefusal(): void {
    if (this.busy || this.hasOpenOperation) return;
    if (!this.quoteValid) this._expire();
    if (this.hasReviewItems) return;
    this.message = 'اطلاعات کالاهای سفارش کامل نیست. مبلغ و موجودی را دوباره بررسی کنید.';
    this.notifyListeners();
  }

  // The journal

  private async _readJournal(): Promise<JsonObject> {
    // A text that is no JSON will never heal: it counts as none.
    const journal = parseObject(await this.vault.read());
    if (this.disposed) return journal;
    this._journalRead = true;
    const { operation, rejection, receipt_seen: isSeen } = journal;
    this._isSettled = journal.order_settled === true;
    const order = isFilled(operation) ? Object.freeze({ ...operation }) : undefined;
    if (isSeen === true && !this._followsOrder) this._seenOrder = order;
    else {
      this.operation = order;
      this._isReceiptShown = isSeen === true;
    }
    this.rejection = this._isRejected(rejection) ? Object.freeze(objectMap(rejection)) : undefined;
    return journal;
  }

  private _save(withOperation = true): Promise<void> {
    this._hasUnsavedChoices = false;
    const { operation, rejection, _seenOrder: seen } = this;
    const order = withOperation ? operation : undefined;
    const journal: JsonObject = {
      ...addressRecord(this),
      ...(!this.receipt && orderRecord(this)),
      ...((order ?? seen) && { operation: { ...(order ?? seen) } }),
      ...((order ? this._isReceiptShown : seen) && {
        receipt_seen: true,
        ...(this._isSettled && { order_settled: true }),
      }),
      ...(withOperation && rejection && { rejection: { ...rejection } }),
    };
    return this.vault.write(JSON.stringify(journal)).catch(NotStored.tell);
  }

  // The order

  private async _send(operation: OrderOperation): Promise<void> {
    this._outcomes.next(); // what was heard of it before counts no more
    try {
      const send = () => this.request('POST', '/checkout', { body: { ...operation } });
      const reply = await onceMore(send, () => !this.disposed); // the shop takes an operation once
      if (!this.disposed) await this._accept(reply);
    } finally {
      this.neverArrived = false; // from now on it may have
    }
  }

  private async _readOutcome(operation: OrderOperation): Promise<void> {
    const reply = await this._askOutcome(operation).catch((error: unknown) => {
      this._outcomeFailed(error);
      throw error;
    });
    if (!this.disposed) await this._accept(reply);
  }

  private _outcomeFailed(error: unknown): void {
    this.neverArrived ||= neverArrived(error) && !this._isReceiptShown;
  }

  private async _askOutcome({ operation_id: written }: OrderOperation): Promise<JsonObject> {
    this._outcomes.next();
    const id = textForm(written);
    if (!/^[a-f0-9-]{36}$/.test(id)) throw new AuthFailure(400, 'شناسه پیگیری سفارش معتبر نیست.');
    return this.request('GET', `/checkout/operations/${id}`);
  }

  private async _accept(reply: JsonObject): Promise<void> {
    if (!this.operation || reply.operation_id !== this.operation.operation_id) {
      throw new AuthFailure(502, 'پاسخ ثبت سفارش معتبر نیست. نتیجه را بررسی کنید.');
    }
    this.neverArrived = false;
    if (this._isRejected(reply)) await this._recordRejection(reply);
    else if (isFilled(reply.order)) {
      this._takeReceipt(reply);
      // Whoever is just leaving the receipt for good has the last word.
      if (!this._finishing) await this._save();
    } else {
      this.message = 'ثبت سفارش در حال بررسی است. نتیجه را دوباره بررسی کنید.';
      this.isCutOff = true; // a shop that is busy with the order
    }
  }

  private _takeReceipt(reply: JsonObject): void {
    this.receipt = reply;
    this.rejection = undefined;
    this.message = undefined;
  }

  private _isRejected(answer: unknown): boolean {
    const { operation } = this;
    return operation !== undefined && this.hasOpenOperation && isRejection(operation, answer);
  }

  private async _recordRejection(answer: JsonObject): Promise<void> {
    const { operation, rejection: before } = this;
    if (this.disposed || !operation) return;
    this.rejection = rejectionRecord(operation, answer);
    try {
      await this._save();
    } catch (error) {
      this.rejection = before;
      throw error;
    }
    this.message =
      textForm(this.rejection.message) || 'این درخواست به سفارش تبدیل نشد. اطلاعات خرید را بازبینی کنید.';
  }

  // Snapshots and quotes

  private _askQuote(): Promise<JsonObject> {
    this._quotes.next();
    const { generation } = this;
    const body = quoteRequest(this, this.snapshot.cart_revision);
    const ask = () => this.request('POST', '/checkout/quote', { body });
    // Once the shopper has chosen something else, the shop would take the old choices for the newest ones.
    return onceMore(ask, () => generation === this.generation);
  }

  /** Whether the choices have changed meanwhile, so that the answer says nothing any more. */
  private async _reckon(): Promise<boolean> {
    const { generation } = this;
    const asked = this._askQuote();
    const run = this._quotes.join();
    const reply = await asked;
    if (generation !== this.generation) return true;
    if (run.stale || this.busy || this.hasOpenOperation) return false;
    this._takeQuote(reply);
    this.notifyListeners();
    return false;
  }

  private async _renewOffer(): Promise<void> {
    const { generation } = this;
    const isStale = () => generation !== this.generation || this.busy;
    try {
      if (this._cartRefreshNeeded) await this._refreshCart(isStale);
      if (isStale()) return;
      await this._reckon();
      if (isStale()) return;
      this.message = undefined;
      this.isCutOff = false;
    } catch (error) {
      if (isStale()) return;
      this.isCutOff = isPassing(error);
    }
    this.notifyListeners();
  }

  private async _begin(): Promise<void> {
    const journal = await this._readJournal();
    if (this.disposed) return;
    const kept = keptOrder(journal);
    this._keep({
      billing: objectMap(journal.billing),
      shipping: objectMap(journal.shipping),
      addressSelection: this.savedAddressesEnabled ? objectMap(journal.address_selection) : {},
      addressLocations: this.addressLocationsEnabled ? objectMap(journal.address_locations) : {},
      differentAddress: journal.different_address === true,
      ...kept,
    });
    if (this.operation) {
      await this._readOutcome(this.operation);
      return;
    }
    await this._load();
    this.message = undefined;
    // What is offered hangs on the address, of which the shop hears with the first question for a price.
    const { shippingMethods, paymentMethod } = kept;
    this._keep({ shippingMethods: new Map([...this.shippingMethods, ...shippingMethods]), paymentMethod });
  }

  private async _load(): Promise<void> {
    const reply = await this.request('GET', '/checkout');
    if (this.disposed) return;
    const profile = objectMap(reply.profile);
    this._keep({
      billing: { ...objectMap(profile.billing), ...this.billing },
      shipping: { ...objectMap(profile.shipping), ...this.shipping },
    });
    if (this.addressLocationsEnabled) {
      const points = reply.address_locations ?? profile.address_locations;
      this._keep({ addressLocations: { ...objectMap(points), ...this.addressLocations } });
    }
    this._takeSnapshot(reply, false);
  }

  private async _refreshCart(isStale: () => boolean): Promise<void> {
    const reply = await this.request('GET', '/checkout');
    if (isStale()) return;
    this._takeSnapshot(reply, true);
    this._cartRefreshNeeded = false;
  }

  /** Keeps of the choices what is still offered, and the edits of the coupons if they are newer. */
  private _takeSnapshot(reply: JsonObject, keepsCoupons: boolean): void {
    this.snapshot = reply;
    this._priced = undefined;
    if (Array.isArray(reply.coupons)) {
      const applied = new Set(reply.coupons.filter((code) => typeof code === 'string'));
      const coupons = keepsCoupons ? mergedCoupons(applied, this._serverCoupons, this.coupons) : [...applied];
      this._keep({ coupons });
      this._serverCoupons = applied;
    }
    const isOffered = objectList(reply.payment_methods).some(({ id }) => textForm(id) === this.paymentMethod);
    this._keep({
      shippingMethods: offeredRates(reply, this.shippingMethods),
      paymentMethod: isOffered ? this.paymentMethod : '',
    });
  }

  private _takeQuote(reply: JsonObject): void {
    this.snapshot = reply;
    const { quote_id: id = null, expires_at: end } = reply;
    if (id !== null && typeof id !== 'string') throw new FormatError('Invalid quote id');
    this.quoteId = id ?? undefined;
    this.quoteExpiresAt = parseInstant(textForm(end));
    this._takeSnapshot(reply, false);
    this._priced = pricedChoices(this);
    this._watchExpiry(this._clock.now());
  }

  private _watchExpiry(now: number): void {
    this._quoteTimer?.cancel();
    if (this.quoteId === undefined || this.quoteExpiresAt === undefined) return;
    const left = this.quoteExpiresAt - now;
    if (left > 0) this._quoteTimer = this._clock.after(left, () => this._expire());
    else this._expire();
  }

  private _expire(): void {
    if (this.disposed || this.hasOpenOperation) return;
    this.quoteId = undefined;
    this.quoteExpiresAt = undefined;
    this.termsAccepted = false;
    this.message = 'مهلت بررسی قیمت تمام شد. مبلغ و موجودی را دوباره بررسی کنید.';
    this.notifyListeners();
  }

  private _dropQuote(): void {
    this._quoteTimer?.cancel();
    this.quoteId = undefined;
    this.quoteExpiresAt = undefined;
  }
}
