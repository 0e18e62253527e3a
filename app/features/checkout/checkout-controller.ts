import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import { type JsonObject, parseObject, textForm } from '../../base/json.ts';
import { NotStored } from '../../data/not-stored.ts';
import { isPassing } from '../../data/passing-failure.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { toldMessage } from '../../data/told-message.ts';
import {
  addressRecord,
  type CheckoutChoices,
  isSameCode,
  keptAddresses,
  keptOrder,
  type NewChoices,
  noChoices,
  orderRecord,
  withProfile,
} from './checkout-choices.ts';
import type { CheckoutItem } from './checkout-item.ts';
import { CheckoutOffer, type Hindrance } from './checkout-offer.ts';
import { CheckoutOrder, type OrderStanding } from './checkout-order.ts';
import type { CheckoutRequest } from './checkout-request.ts';
import { isFilled, type OrderOperation } from './order-operation.ts';
import type { CheckoutVault } from './secure-checkout-vault.ts';

export interface CheckoutControllerOptions {
  /** The points of the addresses on the map belong to the order. */
  readonly addressLocationsEnabled: boolean;
  /** Addresses are chosen from the account's book. */
  readonly savedAddressesEnabled: boolean;
  readonly request: CheckoutRequest;
  readonly vault: CheckoutVault;
  /** Shows the order that was sent last. Without this, one that is settled for the shopper stands in nobody's way. */
  readonly followsOrder?: boolean;
  /** Hears of codes that the shop does not take, or takes no longer: they are none of the choices any more. */
  readonly onCodesRefused?: (codes: readonly string[]) => void;
  readonly clock?: Clock;
}

const notLoaded = 'دریافت اطلاعات خرید انجام نشد. اتصال را بررسی کنید.';
const unanswered = 'پاسخ ثبت سفارش دریافت نشد. نتیجه همین درخواست را بررسی کنید.';
const refused = 'این درخواست به سفارش تبدیل نشد. اطلاعات خرید را بازبینی کنید.';

/**
 * One checkout of the signed-in account, from the first look at the sums to the receipt. An order is recorded on
 * the phone before it is sent: if its answer gets lost, the shop is asked what has become of it, and nothing is
 * ordered twice. This class is the checkout's face, keeps what the shopper chooses, and does one thing at a time; what
 * the shop offers and where the order stands have a class each.
 */
export class CheckoutController extends ChangeNotifier {
  /** Another object takes the place of this one when something is chosen, or is no longer offered. */
  choices: CheckoutChoices;
  busy = false;
  message: string | undefined;
  /** What was asked last is missing because the shop was out of reach or busy. */
  isCutOff = false;
  /** Rises when what was asked before no longer fits. */
  generation = 0;

  private readonly _vault: CheckoutVault;
  private readonly _savedAddressesEnabled: boolean;
  private readonly _onCodesRefused: (codes: readonly string[]) => void;
  private readonly _offer: CheckoutOffer;
  private readonly _order: CheckoutOrder;
  private _isReckoning = false;
  /** Until then nothing may be written over the journal: it could hold an order on its way. */
  private _journalRead = false;
  private _hasUnsavedChoices = false;

  constructor(options: CheckoutControllerOptions) {
    super();
    const { request, vault, clock = systemClock, followsOrder = false } = options;
    this._vault = vault;
    this._savedAddressesEnabled = options.savedAddressesEnabled;
    this._onCodesRefused = options.onCodesRefused ?? (() => undefined);
    this.choices = noChoices(options.addressLocationsEnabled);
    this._offer = new CheckoutOffer(request, clock, () => this._expire());
    this._order = new CheckoutOrder({
      request,
      save: () => this._save(),
      isActive: () => !this.disposed,
      followsLast: followsOrder,
    });
  }

  // What the shop offers

  /** The goods, the sums and all that can be chosen, as the shop has told last. */
  get snapshot(): JsonObject {
    return this._offer.snapshot;
  }

  get quoteId(): string | undefined {
    return this._offer.id;
  }

  /** Milliseconds since 1970. */
  get quoteExpiresAt(): number | undefined {
    return this._offer.expiresAt;
  }

  get quoteValid(): boolean {
    return this._offer.isValid;
  }

  get termsAccepted(): boolean {
    return this._offer.termsAccepted;
  }

  /** The sums are those of everything that is chosen now. */
  get isReckoned(): boolean {
    return this._offer.isFor(this.choices);
  }

  get reviewItems(): readonly CheckoutItem[] | undefined {
    return this._offer.items;
  }

  get hindrance(): Hindrance | undefined {
    return this._offer.hindrance;
  }

  get canSubmit(): boolean {
    return !this.busy && this.standing.phase === 'none' && this.hindrance === undefined;
  }

  // Where the order stands

  get standing(): OrderStanding {
    return this._order.standing;
  }

  get operation(): OrderOperation | undefined {
    return this._order.operation;
  }

  get receipt(): JsonObject | undefined {
    return this._order.receipt;
  }

  get rejection(): OrderOperation | undefined {
    return this._order.rejection;
  }

  get canRevise(): boolean {
    return !this.busy && this.standing.phase === 'refused';
  }

  /** The shop has never heard of the order: the way on is to send it again. */
  get neverArrived(): boolean {
    return this.standing.phase === 'unanswered' && this.standing.neverArrived;
  }

  /** An order was sent, or was to be sent, and there is no receipt yet. */
  get hasOpenOperation(): boolean {
    return this._order.isOpen;
  }

  /** The shop has taken the order: there is a receipt, or the shopper has seen one before. */
  get isPlaced(): boolean {
    return this.standing.phase === 'placed';
  }

  /** What has become of the order is for the shopper to find out: no answer came, one that leaves it open, or a refusal. */
  get isUnsettled(): boolean {
    return this.standing.phase === 'unanswered' || this.standing.phase === 'refused';
  }

  /** Takes up what an earlier run has left: first of all an order whose outcome is open. */
  async initialize(): Promise<void> {
    if (!this.busy) await this._run(false, () => this._begin());
  }

  /**
   * Asks again for what the shop could not be asked for. Until it is there, what is shown stays as it is; the message
   * that it is missing stays also then when it `stillHolds`.
   */
  async heal({ stillHolds = false } = {}): Promise<void> {
    if (this.busy || !this.isCutOff) return;
    if (this.operation) await this.follow();
    else if (isFilled(this.snapshot)) await this._renewOffer(stillHolds);
    else await this._run(false, () => this._begin(), true);
  }

  /** Asks what the order would cost with all choices. True when the shop has made an offer that still fits them. */
  async quote(): Promise<boolean> {
    const { _offer: offer, generation } = this;
    if (this.busy || this.hasOpenOperation || this.disposed) return false;
    offer.drop();
    const isCurrent = () => generation === this.generation;
    let hasQuote = false;
    await this._run(false, async () => {
      if (!this._journalRead) await this._readJournal();
      if (this.hasOpenOperation) return;
      try {
        if (offer.isCartOld) await this._refreshCart(isCurrent);
        if (!isCurrent()) return;
        await this._save();
        const reply = await offer.ask(this.choices, isCurrent).reply;
        if (!isCurrent()) return;
        this._takeOffer(reply);
        hasQuote = true;
      } catch (error) {
        const isCartChange =
          error instanceof AuthFailure && error.status === 409 && error.body.code === 'cart_changed';
        if (!isCartChange || !isCurrent()) throw error;
        offer.isCartOld = true;
        offer.termsAccepted = false;
        await this._refreshCart(isCurrent);
        if (!isCurrent()) return;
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
      goesOn = await this._reckon().catch((error: unknown) => {
        if (generation !== this.generation) return true;
        if (isPassing(error) && !this.busy && !this.hasOpenOperation) {
          this.isCutOff = true; // the sums come by themselves once the shop is back
          this.notifyListeners();
        }
        return false;
      });
    }
    this._isReckoning = false;
  }

  /** Orders what the shopper has reviewed, or says why that can't be done. */
  async submit(): Promise<void> {
    const { _offer: offer, _order: order } = this;
    if (!this.canSubmit) {
      this._explainHindrance();
      return;
    }
    offer.rest();
    await this._run(true, async () => {
      try {
        await this._hear(order.place(offer.id, offer.termsAccepted));
      } finally {
        if (order.standing.phase === 'none') offer.watch(); // it never left
      }
    });
  }

  /** Asks the shop what has become of the order. */
  async recover(): Promise<void> {
    if (!this.busy && this.operation) await this._run(true, () => this._hear(this._order.learn()));
  }

  /**
   * Asks how the order stands, without a word until the shop has told. False when there is still something to learn:
   * the shop could not be asked, or is asked once more at this very moment.
   */
  async follow(): Promise<boolean> {
    const { _order: order, receipt: before } = this;
    if (this.busy || !order.operation) return false;
    const { reply: asked, run } = order.ask();
    const isLate = () => run.stale || this.busy || this.disposed;
    try {
      const reply = await asked;
      if (isLate()) return false;
      if (!before) await this._run(true, () => this._hear(order.accept(reply)), true);
      else {
        order.renew(reply);
        if (this.receipt !== before) this.message = undefined;
        this.isCutOff = false;
        this.notifyListeners();
        order.noteReceipt();
      }
    } catch (error) {
      if (isLate()) return false;
      order.askingFailed(error);
      this.isCutOff = isPassing(error);
      if (!before && !this.isCutOff) this._explain(error, true);
      this.notifyListeners();
    }
    return !this.isCutOff;
  }

  /** Sends the same order again, under its id. */
  async retrySubmission(): Promise<void> {
    if (this.busy || !this.hasOpenOperation || this.rejection) return;
    await this._run(true, () => this._hear(this._order.resend()));
  }

  /** Lets go of an order that the shop has refused and begins anew. False when the phone could not forget it. */
  async reviseRejected(): Promise<boolean> {
    if (!this.canRevise || this.disposed) return false;
    let isRevised = false;
    await this._run(false, async () => {
      await this._save({ isGivenUp: true });
      isRevised = true;
      this._order.giveUp();
      this._offer.forget();
      this.generation++;
      if (this.disposed) return;
      const reply = await this._offer.read();
      if (!this.disposed) this._keepOffered(this._offer.takeCart(reply, this.choices));
    });
    return isRevised;
  }

  /** The shopper finds the order elsewhere from now on: the phone forgets it. Fails when it can't. */
  async finishReceipt(): Promise<void> {
    if (this.receipt) await this._order.finish(() => this._vault.write('{}'));
  }

  /** The shopper chooses something anew: what the shop has offered holds no longer. */
  choose(choices: NewChoices): void {
    this._keep(choices);
    if (this.hasOpenOperation || this.disposed) return;
    this._hasUnsavedChoices = true;
    this.generation++;
    this._offer.drop();
    this._offer.termsAccepted = false;
    this.message = undefined;
    this.isCutOff = false;
    this.notifyListeners();
  }

  /** The offer holds whether its terms are accepted or not. */
  acceptTerms(isAccepted: boolean): void {
    this._offer.termsAccepted = isAccepted;
    this.notifyListeners();
  }

  /** The shopper was away, and it is `now` or earlier: timers stand still while a phone sleeps. */
  comeBack(now: number): void {
    if (!this.busy && !this.hasOpenOperation) this._offer.watch(now);
  }

  /** Whoever only looks elsewhere finds all that she has written when she comes back. */
  keepChoices(): void {
    const isOpen = this._journalRead && !this.busy && !this.operation;
    if (isOpen && this._hasUnsavedChoices) this._save().catch(() => undefined); // then she writes it again
  }

  override dispose(): void {
    this.keepChoices();
    this.generation++;
    this._offer.rest();
    super.dispose();
  }

  private _keep(choices: NewChoices): void {
    this.choices = { ...this.choices, ...choices };
  }

  /** Keeps what the shop has left of the choices. */
  private _keepOffered(left: NewChoices): void {
    const { coupons: asked } = this.choices;
    this._keep(left);
    const refused = asked.filter((code) => !this.choices.coupons.some((taken) => isSameCode(taken, code)));
    if (refused.length > 0) this._onCodesRefused(refused);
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
      this._order.endWait();
      this.notifyListeners();
      this._order.noteReceipt();
    }
  }

  private async _failed(error: unknown, uncertain: boolean): Promise<void> {
    if (this.disposed) return;
    this.isCutOff = isPassing(error);
    const isRefusal = error instanceof AuthFailure && [400, 409, 422].includes(error.status);
    if (isRefusal && this._order.isRefusal(error.body)) {
      const refused = this._hear(this._order.refuse({ ...error.body, message: error.message }));
      await refused.catch((failure: unknown) => this._explain(failure, true));
    } else this._explain(error, uncertain);
  }

  private _explain(error: unknown, uncertain: boolean): void {
    if (this.disposed) return;
    this.message = toldMessage(error, uncertain ? unanswered : notLoaded);
  }

  private _explainHindrance(): void {
    if (this.busy || this.hasOpenOperation) return;
    if (!this.quoteValid) this._expire();
    if (this.reviewItems) return;
    this.message = 'اطلاعات کالاهای سفارش کامل نیست. مبلغ و موجودی را دوباره بررسی کنید.';
    this.notifyListeners();
  }

  /** Says what the shop has told of the order, once it has. */
  private async _hear(told: Promise<void>): Promise<void> {
    await told;
    if (this.disposed) return;
    this.message = this.rejection && (textForm(this.rejection.message) || refused);
  }

  // The journal

  private async _readJournal(): Promise<JsonObject> {
    // A text that is no JSON will never heal: it counts as none.
    const journal = parseObject(await this._vault.read());
    if (this.disposed) return journal;
    this._journalRead = true;
    this._order.restore(journal);
    return journal;
  }

  private _save(order: { isGivenUp?: boolean } = {}): Promise<void> {
    this._hasUnsavedChoices = false;
    const journal: JsonObject = {
      ...addressRecord(this.choices),
      ...(!this.receipt && orderRecord(this.choices)),
      ...this._order.record(order),
    };
    return this._vault.write(JSON.stringify(journal)).catch(NotStored.tell);
  }

  // The offer

  private async _begin(): Promise<void> {
    const journal = await this._readJournal();
    if (this.disposed) return;
    const kept = keptOrder(journal);
    this._keep({
      ...keptAddresses(journal),
      // Neither counts where the shop does not offer it.
      ...(!this._savedAddressesEnabled && { addressSelection: {} }),
      ...(!this.choices.addressLocationsEnabled && { addressLocations: {} }),
      ...kept,
    });
    if (this.operation) {
      await this._hear(this._order.learn());
      return;
    }
    await this._load();
    this.message = undefined;
    // What is offered hangs on the address, of which the shop hears with the first question for a price.
    const { shippingMethods, paymentMethod } = kept;
    this._keep({
      shippingMethods: new Map([...this.choices.shippingMethods, ...shippingMethods]),
      paymentMethod,
    });
  }

  private async _load(): Promise<void> {
    const reply = await this._offer.read();
    if (this.disposed) return;
    this._keep(withProfile(this.choices, reply));
    this._keepOffered(this._offer.begin(reply, this.choices));
  }

  private async _refreshCart(isCurrent: () => boolean): Promise<void> {
    const reply = await this._offer.read();
    if (isCurrent()) this._keepOffered(this._offer.takeCart(reply, this.choices));
  }

  private _takeOffer(reply: JsonObject): void {
    this._keepOffered(this._offer.take(reply, this.choices));
    this._offer.watch();
  }

  /** Whether the choices have changed meanwhile, so that the answer says nothing any more. */
  private async _reckon(): Promise<boolean> {
    const { generation } = this;
    const isCurrent = () => generation === this.generation;
    const { reply: asked, run } = this._offer.ask(this.choices, isCurrent);
    const reply = await asked;
    if (!isCurrent()) return true;
    if (run.stale || this.busy || this.hasOpenOperation) return false;
    this._takeOffer(reply);
    this.notifyListeners();
    return false;
  }

  /** Asks again for an offer that the shopper could not get, and takes the message away that said so. */
  private async _renewOffer(keepsMessage: boolean): Promise<void> {
    const { generation } = this;
    const isCurrent = () => generation === this.generation && !this.busy;
    try {
      if (this._offer.isCartOld) await this._refreshCart(isCurrent);
      if (isCurrent()) await this._reckon();
      if (!isCurrent()) return;
      if (!keepsMessage) this.message = undefined;
      this.isCutOff = false;
    } catch (error) {
      if (!isCurrent()) return;
      this.isCutOff = isPassing(error);
    }
    this.notifyListeners();
  }

  private _expire(): void {
    if (this.disposed || this.hasOpenOperation) return;
    this._offer.drop();
    this._offer.termsAccepted = false;
    this.message = 'مهلت بررسی قیمت تمام شد. مبلغ و موجودی را دوباره بررسی کنید.';
    this.notifyListeners();
  }
}
