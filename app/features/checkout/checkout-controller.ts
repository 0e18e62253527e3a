import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import { Generation, type Run } from '../../base/generation.ts';
import { parseInstant } from '../../base/instant.ts';
import { isFilledObject, type JsonObject, objectMap, textForm } from '../../base/json.ts';
import { retryOnce } from '../../base/retry-once.ts';
import { requestUuid } from '../../base/uuid.ts';
import { errorMessage } from '../../data/error-message.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { isOvertaken, isPassing } from '../../data/shop-failures.ts';
import { type CheckoutChoices, mergedCoupons, offeredRates, quoteRequest } from './checkout-choices.ts';
import type { CheckoutItem } from './checkout-item.ts';
import { type CheckoutJournal, readCheckoutJournal, writeCheckoutJournal } from './checkout-journal.ts';
import { CheckoutOffer, issueTexts } from './checkout-offer.ts';
import type { CheckoutRequest } from './checkout-request.ts';
import { isRejection, type OrderOperation, rejectionRecord } from './order-operation.ts';
import { askOrderOutcome, isOrderRefusal, sendOrder } from './order-requests.ts';
import type { CheckoutVault } from './secure-checkout-vault.ts';

export interface CheckoutControllerOptions {
  /** The points of the addresses on the map belong to the order. */
  readonly addressLocationsEnabled: boolean;
  /** Addresses are chosen from the account's book. */
  readonly savedAddressesEnabled: boolean;
  readonly request: CheckoutRequest;
  readonly vault: CheckoutVault;
  readonly clock?: Clock;
}

const notLoaded = 'دریافت اطلاعات خرید انجام نشد. اتصال را بررسی کنید.';
const unanswered = 'پاسخ ثبت سفارش دریافت نشد. نتیجه همین درخواست را بررسی کنید.';
const refused = 'این درخواست به سفارش تبدیل نشد. اطلاعات خرید را بازبینی کنید.';

/**
 * One checkout of the signed-in account, from the first snapshot to the receipt. An order is journaled before it is
 * sent, under an idempotency key: after a lost answer the shop is asked for its outcome, or the shopper sends the very
 * same order again, and it counts once.
 */
export class CheckoutController extends ChangeNotifier implements CheckoutChoices, CheckoutJournal {
  // What the shopper chooses: set by `choose`, never changed in place.
  billing: JsonObject = {};
  shipping: JsonObject = {};
  addressLocations: JsonObject = {};
  addressSelection: JsonObject = {};
  shippingMethods: ReadonlyMap<string, string> = new Map();
  coupons: readonly string[] = [];
  paymentMethod = '';
  customerNote = '';
  differentAddress = false;
  /** Set by `acceptTerms`: the quote stays valid. */
  termsAccepted = false;

  /** The goods, the sums and all that can be chosen, as the shop has told last. */
  offer = new CheckoutOffer({});
  quoteId: string | undefined;
  /** Milliseconds since 1970. */
  quoteExpiresAt: number | undefined;
  /** The order, as it is journaled and sent. */
  operation: OrderOperation | undefined;
  rejection: OrderOperation | undefined;
  /** The answer that has placed the order. The phone does not keep it. */
  receipt: JsonObject | undefined;
  busy = false;
  message: string | undefined;

  readonly addressLocationsEnabled: boolean;
  private readonly _savedAddressesEnabled: boolean;
  private readonly _request: CheckoutRequest;
  private readonly _vault: CheckoutVault;
  private readonly _clock: Clock;
  /** An answer that was asked for with other choices is dropped. */
  private readonly _choices = new Generation();
  /** What `heal` asks gives way to whatever the shopper asks. */
  private readonly _healing = new Generation();
  private _quoteTimer: Timer | undefined;
  /** The cart has changed since it was read. */
  private _cartRefreshNeeded = false;
  /** The codes that the shop applied when it spoke last. */
  private _serverCoupons: ReadonlySet<string> = new Set();
  /** The last answer is missing because the shop was out of reach or busy, or leaves the order open. */
  private _awaitsAnswer = false;

  constructor(options: CheckoutControllerOptions) {
    super();
    this.addressLocationsEnabled = options.addressLocationsEnabled;
    this._savedAddressesEnabled = options.savedAddressesEnabled;
    this._request = options.request;
    this._vault = options.vault;
    this._clock = options.clock ?? systemClock;
  }

  /** The same as the shop has sent it; empty before it has. */
  get snapshot(): JsonObject {
    return this.offer.json;
  }

  /** The shop has said what can be ordered. */
  get isLoaded(): boolean {
    return isFilledObject(this.snapshot);
  }

  /** The order was sent, or was to be sent, and there is no receipt yet. */
  get hasOpenOperation(): boolean {
    return this.operation !== undefined && this.receipt === undefined;
  }

  get quoteValid(): boolean {
    const { quoteId: id, quoteExpiresAt: end } = this;
    return id !== undefined && end !== undefined && end > this._clock.now();
  }

  /** The lines as the shopper reviews them; nothing when one of them can't be trusted. */
  get reviewItems(): readonly CheckoutItem[] | undefined {
    return this.offer.items;
  }

  /** The shop would take an order for these sums. */
  get isOffered(): boolean {
    return this.quoteValid && this.reviewItems !== undefined && this.offer.issues.length === 0;
  }

  get awaitsTerms(): boolean {
    return this.offer.terms.required && !this.termsAccepted;
  }

  get canSubmit(): boolean {
    return !this.busy && !this.hasOpenOperation && this.isOffered && !this.awaitsTerms;
  }

  get canRevise(): boolean {
    return !this.busy && this.hasOpenOperation && this.rejection !== undefined;
  }

  /** What the shop has against the order that it has refused, in its words. */
  get objections(): readonly string[] {
    return issueTexts(this.rejection?.issues);
  }

  /** Something is left in the cart that the order knew nothing of. */
  get cartReviewRequired(): boolean {
    return this.receipt?.cart_review_required === true;
  }

  /** What is shown is missing or old for want of the shop. A quote is not: the shopper asks for it. */
  get isCutOff(): boolean {
    return this._awaitsAnswer && this._canHeal;
  }

  /** Takes up what an earlier run has left: an order, whose outcome is asked for, or the addresses. */
  async initialize(): Promise<void> {
    if (!this.busy) await this._run(false, () => this._take(this._ask()));
  }

  /** Asks again for what is shown, which changes nothing in the shop. Until it answers, everything stays as it is. */
  async heal(): Promise<void> {
    if (this.busy || !this._canHeal) return;
    const run = this._healing.next();
    const answer = this._ask();
    const isAnswered = await answer.then(
      () => true,
      (error: unknown) => !isPassing(error),
    );
    if (run.stale || this.disposed) return;
    if (isAnswered) await this._run(this.operation !== undefined, () => this._take(answer));
    else {
      this._awaitsAnswer = true;
      this.notifyListeners();
    }
  }

  /** Asks what everything that is chosen would cost. True when the shop has made an offer for it. */
  async quote(): Promise<boolean> {
    if (this.busy || this.hasOpenOperation || this.disposed) return false;
    const run = this._choices.join();
    let hasQuote = false;
    this._dropQuote();
    await this._run(false, async () => {
      try {
        if (this._cartRefreshNeeded) await this._refreshCart(run);
        if (run.stale) return;
        await this._save();
        const body = quoteRequest(this, this.snapshot.cart_revision);
        const ask = () => this._request('POST', '/checkout/quote', { body });
        const reply = await retryOnce(ask, () => !run.stale);
        if (run.stale) return;
        this._takeQuote(reply);
        hasQuote = true;
      } catch (error) {
        if (run.stale || !isCartChange(error)) throw error;
        this._cartRefreshNeeded = true;
        this.termsAccepted = false;
        await this._refreshCart(run);
        if (run.stale) return;
        this.message = 'سبد خرید به‌روز شد. مبلغ و تعدادها را بررسی کنید و دوباره ادامه دهید.';
      }
    });
    return hasQuote;
  }

  /** Orders what the shopper has reviewed, or says why that can't be done. */
  async submit(): Promise<void> {
    if (!this.canSubmit) {
      this._explainHindrance();
      return;
    }
    this._quoteTimer?.cancel();
    await this._run(true, () => {
      this.operation = Object.freeze({
        operation_id: requestUuid(),
        quote_id: this.quoteId ?? null,
        terms_accepted: this.termsAccepted,
      });
      return this._send(this.operation);
    });
  }

  /** Sends the same order again, under its id. */
  async retrySubmission(): Promise<void> {
    const { operation } = this;
    if (this.busy || !operation || this.receipt || this.rejection) return;
    await this._run(true, () => this._send(operation));
  }

  /** Asks what has become of the order, or how it stands by now. */
  async recover(): Promise<void> {
    if (!this.busy && this.operation) await this._run(true, () => this._take(this._ask()));
  }

  /** Lets go of an order that the shop has refused, and begins anew. False when the phone could not forget it. */
  async reviseRejected(): Promise<boolean> {
    if (!this.canRevise || this.disposed) return false;
    let isRevised = false;
    await this._run(false, async () => {
      await this._save({ ...this, operation: undefined, rejection: undefined });
      isRevised = true;
      this.operation = undefined;
      this.rejection = undefined;
      this._dropQuote();
      this.termsAccepted = false;
      this.offer = new CheckoutOffer({});
      this._choices.end();
      if (!this.disposed) await this._refreshCart(this._choices.join());
    });
    return isRevised;
  }

  /** Deletes the journal of an order that is placed: it stands among the shopper's orders now. Fails when it can't. */
  async finishReceipt(): Promise<void> {
    if (!this.receipt) return;
    await this._vault.write('{}');
    this.operation = undefined;
  }

  /** Replaces some of the choices, and takes back the offer for the former ones. */
  choose(choices: Partial<CheckoutChoices>): void {
    Object.assign(this, choices);
    this.changed();
  }

  acceptTerms(isAccepted: boolean): void {
    this.termsAccepted = isAccepted;
    this.notifyListeners();
  }

  /** The shopper has chosen something anew: what the shop has offered holds no longer. */
  changed(): void {
    if (this.hasOpenOperation || this.disposed) return;
    this._choices.end();
    this._dropQuote();
    this.termsAccepted = false;
    this.message = undefined;
    this.notifyListeners();
  }

  /** The shopper was away, and it is `now` or earlier: timers stand still while a phone sleeps. */
  comeBack(now: number): void {
    if (!this.busy) this._watchQuote(now);
  }

  override dispose(): void {
    this._choices.end();
    this._quoteTimer?.cancel();
    super.dispose();
  }

  /** One thing at a time. `uncertain` work may have reached the shop when it fails. */
  private async _run(uncertain: boolean, work: () => Promise<void>): Promise<void> {
    this.busy = true;
    this.message = undefined;
    this._awaitsAnswer = false;
    this._healing.end();
    this.notifyListeners();
    await work().catch((error: unknown) => this._failed(error, uncertain));
    this.busy = false;
    this.notifyListeners();
  }

  private async _failed(error: unknown, uncertain: boolean): Promise<void> {
    if (this.disposed) return;
    this._awaitsAnswer = isPassing(error);
    if (isOrderRefusal(error) && this._isRejection(error.body)) {
      const rejected = this._reject({ ...error.body, message: error.message });
      await rejected.catch((failure: unknown) => this._explain(failure, true));
    } else this._explain(error, uncertain);
  }

  private _explain(error: unknown, uncertain: boolean): void {
    this.message = errorMessage(error, uncertain ? unanswered : notLoaded);
  }

  private _explainHindrance(): void {
    if (this.busy || this.hasOpenOperation) return;
    if (!this.quoteValid) this._expire();
    if (this.reviewItems) return;
    this.message = 'اطلاعات کالاهای سفارش کامل نیست. مبلغ و موجودی را دوباره بررسی کنید.';
    this.notifyListeners();
  }

  private _save(journal: CheckoutJournal = this): Promise<void> {
    return this._vault.write(writeCheckoutJournal(journal));
  }

  /** There is an order to ask about, or nothing yet that could be ordered. */
  private get _canHeal(): boolean {
    return this.operation !== undefined || !(this.receipt || this.isLoaded);
  }

  /** Reads the outcome of the journaled order, or without one what can be ordered. */
  private async _ask(): Promise<JsonObject> {
    if (!this.operation) this._restore(readCheckoutJournal(await this._vault.read()));
    return this.operation
      ? askOrderOutcome(this._request, this.operation)
      : this._request('GET', '/checkout');
  }

  private _restore(journal: CheckoutJournal): void {
    Object.assign(this, journal);
    if (!this._savedAddressesEnabled) this.addressSelection = {};
    if (!this.addressLocationsEnabled) this.addressLocations = {};
  }

  private async _take(answer: Promise<JsonObject>): Promise<void> {
    const reply = await answer;
    if (this.disposed) return;
    if (this.operation) await this._accept(this.operation, reply);
    else if (!this.receipt) this._begin(reply); // else the receipt was finished meanwhile
  }

  // The order

  /** Nothing leaves the phone before the phone would remember it. */
  private async _send(operation: OrderOperation): Promise<void> {
    await this._save();
    await this._take(sendOrder(this._request, operation));
  }

  private async _accept(operation: OrderOperation, reply: JsonObject): Promise<void> {
    if (reply.operation_id !== operation.operation_id)
      throw new AuthFailure(502, 'پاسخ ثبت سفارش معتبر نیست. نتیجه را بررسی کنید.');
    if (this._isRejection(reply)) await this._reject(reply);
    else if (isFilledObject(reply.order)) {
      const isPlacedNow = !this.receipt;
      this.receipt = reply;
      this.rejection = undefined;
      this._dropQuote(); // it is used up
      if (isPlacedNow) await this._save();
    } else {
      this.message = 'ثبت سفارش در حال بررسی است. نتیجه را دوباره بررسی کنید.';
      this._awaitsAnswer = true;
    }
  }

  private _isRejection(answer: JsonObject): boolean {
    return this.operation !== undefined && !this.receipt && isRejection(this.operation, answer);
  }

  private async _reject(answer: JsonObject): Promise<void> {
    const { operation, rejection: before } = this;
    if (this.disposed || !operation) return;
    this.rejection = rejectionRecord(operation, answer);
    try {
      await this._save();
    } catch (error) {
      this.rejection = before;
      throw error;
    }
    this.message = textForm(this.rejection.message) || refused;
  }

  // The offer

  /** What the account knows of its addresses fills the gaps that the shopper has left. */
  private _begin(reply: JsonObject): void {
    const profile = objectMap(reply.profile);
    const points = objectMap(reply.address_locations ?? profile.address_locations);
    this.billing = { ...objectMap(profile.billing), ...this.billing };
    this.shipping = { ...objectMap(profile.shipping), ...this.shipping };
    if (this.addressLocationsEnabled) this.addressLocations = { ...points, ...this.addressLocations };
    this._takeSnapshot(reply);
  }

  /** Reads the cart as it is now. What the shopper has changed of the coupons stays. */
  private async _refreshCart(run: Run): Promise<void> {
    const reply = await this._request('GET', '/checkout');
    if (run.stale) return;
    this._takeSnapshot(reply, { keepsEdits: true });
    this._cartRefreshNeeded = false;
  }

  private _takeQuote(reply: JsonObject): void {
    this._takeSnapshot(reply);
    const { quote_id: id = null, expires_at: end } = reply;
    if (id !== null && typeof id !== 'string') throw new FormatError('Invalid quote id');
    this.quoteId = id ?? undefined;
    this.quoteExpiresAt = parseInstant(textForm(end));
    this._watchQuote(this._clock.now());
  }

  private _watchQuote(now: number): void {
    this._quoteTimer?.cancel();
    if (this.quoteId === undefined || this.quoteExpiresAt === undefined) return;
    const left = this.quoteExpiresAt - now;
    if (left > 0) this._quoteTimer = this._clock.after(left, () => this._expire());
    else this._expire();
  }

  /** Keeps of the choices what is still offered. */
  private _takeSnapshot(reply: JsonObject, { keepsEdits = false } = {}): void {
    this.offer = new CheckoutOffer(reply);
    if (!this.isLoaded) this.message = notLoaded;
    if (Array.isArray(reply.coupons)) {
      const applied = new Set(reply.coupons.filter((code) => typeof code === 'string'));
      this.coupons = keepsEdits ? mergedCoupons(applied, this._serverCoupons, this.coupons) : [...applied];
      this._serverCoupons = applied;
    }
    const { packages, paymentMethods } = this.offer;
    this.shippingMethods = offeredRates(packages, this.shippingMethods);
    if (!paymentMethods.some(({ id }) => id === this.paymentMethod)) this.paymentMethod = '';
  }

  private _dropQuote(): void {
    this._quoteTimer?.cancel();
    this.quoteId = undefined;
    this.quoteExpiresAt = undefined;
  }

  private _expire(): void {
    if (this.disposed || this.hasOpenOperation) return;
    this._dropQuote();
    this.termsAccepted = false;
    this.message = 'مهلت بررسی قیمت تمام شد. مبلغ و موجودی را دوباره بررسی کنید.';
    this.notifyListeners();
  }
}

function isCartChange(error: unknown): boolean {
  return error instanceof AuthFailure && isOvertaken(error) && error.body.code === 'cart_changed';
}
