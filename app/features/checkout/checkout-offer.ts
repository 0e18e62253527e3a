import type { Clock, Timer } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import { Generation, type Run } from '../../base/generation.ts';
import { parseInstant } from '../../base/instant.ts';
import { type JsonObject, type JsonValue, objectList, objectMap, textForm } from '../../base/json.ts';
import { onceMore } from '../../base/once-more.ts';
import {
  type CheckoutChoices,
  mergedCoupons,
  type NewChoices,
  offeredRates,
  pricedChoices,
  quoteRequest,
} from './checkout-choices.ts';
import { CheckoutItem } from './checkout-item.ts';
import type { CheckoutRequest } from './checkout-request.ts';

/** What is in the way of an order: there is no valid offer, the shop has objections, or the terms are not accepted. */
export type Hindrance = 'offer' | 'issues' | 'terms';

/** What the shop offers: the goods, the sums of the present choices, and for how long they hold. */
export class CheckoutOffer {
  /** Whoever accepts the terms does so for this offer alone. */
  termsAccepted = false;
  /** The cart has changed since it was read. */
  isCartOld = false;
  private readonly _request: CheckoutRequest;
  private readonly _clock: Clock;
  /** Called when the time of the offer is over. */
  private readonly _onExpiry: () => void;
  private readonly _questions = new Generation();
  private _snapshot: JsonObject = {};
  private _id: string | undefined;
  private _expiresAt: number | undefined;
  private _timer: Timer | undefined;
  /** The choices for which the shop has told the sums of the snapshot. */
  private _priced: string | undefined;
  /** The codes that the shop applied when it spoke last. */
  private _applied: ReadonlySet<string> = new Set();
  /** Hundreds of lines are read once, not for every look at them. */
  private _review:
    | { readonly told: JsonValue | undefined; readonly items: readonly CheckoutItem[] | undefined }
    | undefined;

  constructor(request: CheckoutRequest, clock: Clock, onExpiry: () => void) {
    this._request = request;
    this._clock = clock;
    this._onExpiry = onExpiry;
  }

  /** The goods, the sums and all that can be chosen, as the shop has told last. */
  get snapshot(): JsonObject {
    return this._snapshot;
  }

  get id(): string | undefined {
    return this._id;
  }

  /** Milliseconds since 1970. */
  get expiresAt(): number | undefined {
    return this._expiresAt;
  }

  get isValid(): boolean {
    const { _id: id, _expiresAt: end } = this;
    return id !== undefined && end !== undefined && end > this._clock.now();
  }

  /** The lines as the shopper reviews them; nothing when one of them can't be trusted. */
  get items(): readonly CheckoutItem[] | undefined {
    const { items } = this._snapshot;
    if (this._review?.told !== items)
      this._review = { told: items, items: CheckoutItem.parseSnapshot(items) };
    return this._review?.items;
  }

  get hindrance(): Hindrance | undefined {
    const { issues, terms } = this._snapshot;
    if (!this.isValid || !this.items) return 'offer';
    if (objectList(issues).length > 0) return 'issues';
    return objectMap(terms).required === true && !this.termsAccepted ? 'terms' : undefined;
  }

  /** The sums are those of these choices. */
  isFor(choices: CheckoutChoices): boolean {
    return this._priced === pricedChoices(choices);
  }

  /** Reads the cart as it is now, without a price for the choices. */
  read(): Promise<JsonObject> {
    return this._request('GET', '/checkout');
  }

  /** Asks what everything would cost. The run is stale as soon as a newer question is asked. */
  ask(choices: CheckoutChoices, isWanted: () => boolean): { reply: Promise<JsonObject>; run: Run } {
    const run = this._questions.next();
    const body = quoteRequest(choices, this._snapshot.cart_revision);
    // Once the shopper has chosen something else, the shop would take the old choices for the newest ones.
    return { reply: onceMore(() => this._request('POST', '/checkout/quote', { body }), isWanted), run };
  }

  /** Takes over what the shop has told of the cart. Gives what has become of the choices; edits of the coupons stay. */
  takeCart(reply: JsonObject, choices: CheckoutChoices): NewChoices {
    this.isCartOld = false;
    return this._take(reply, choices, (applied) => mergedCoupons(applied, this._applied, choices.coupons));
  }

  /** The same for the first look at the cart, when nothing has been edited. */
  begin(reply: JsonObject, choices: CheckoutChoices): NewChoices {
    return this._take(reply, choices, (applied) => [...applied]);
  }

  /** Takes over an offer for the choices. Gives what has become of them. */
  take(reply: JsonObject, choices: CheckoutChoices): NewChoices {
    this._snapshot = reply;
    const { quote_id: id = null, expires_at: end } = reply;
    if (id !== null && typeof id !== 'string') throw new FormatError('Invalid quote id');
    this._id = id ?? undefined;
    this._expiresAt = parseInstant(textForm(end));
    const left = this.begin(reply, choices);
    this._priced = pricedChoices({ ...choices, ...left });
    return left;
  }

  /** Ends the offer when its time is over; it may be `now` already. */
  watch(now = this._clock.now()): void {
    this.rest();
    if (this._id === undefined || this._expiresAt === undefined) return;
    const left = this._expiresAt - now;
    if (left > 0) this._timer = this._clock.after(left, this._onExpiry);
    else this._onExpiry();
  }

  /** An offer that is being ordered does not end meanwhile. */
  rest(): void {
    this._timer?.cancel();
  }

  /** What was offered holds no longer. */
  drop(): void {
    this.rest();
    this._id = undefined;
    this._expiresAt = undefined;
  }

  /** Nothing is known any more. */
  forget(): void {
    this.drop();
    this.termsAccepted = false;
    this._snapshot = {};
  }

  /** Keeps of the choices what is still offered. */
  private _take(
    reply: JsonObject,
    choices: CheckoutChoices,
    couponsOf: (applied: ReadonlySet<string>) => readonly string[],
  ): NewChoices {
    this._snapshot = reply;
    this._priced = undefined;
    let { coupons } = choices;
    if (Array.isArray(reply.coupons)) {
      const applied = new Set(reply.coupons.filter((code) => typeof code === 'string'));
      coupons = couponsOf(applied);
      this._applied = applied;
    }
    const { paymentMethod } = choices;
    const isOffered = objectList(reply.payment_methods).some(({ id }) => textForm(id) === paymentMethod);
    return {
      coupons,
      shippingMethods: offeredRates(reply, choices.shippingMethods),
      paymentMethod: isOffered ? paymentMethod : '',
    };
  }
}
