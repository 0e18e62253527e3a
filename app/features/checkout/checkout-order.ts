import { Generation, type Run } from '../../base/generation.ts';
import { type JsonObject, objectMap, textForm } from '../../base/json.ts';
import { requestUuid } from '../../base/uuid.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { neverArrived } from '../../data/session/never-arrived.ts';
import type { CheckoutRequest } from './checkout-request.ts';
import { awaitsPayment } from './journaled-order.ts';
import { isFilled, isRejection, type OrderOperation, rejectionRecord } from './order-operation.ts';

/** Where the order of a checkout stands. */
export type OrderStanding =
  | { readonly phase: 'none' }
  /** The first request about it is on its way; an earlier run may have heard a `rejection`. */
  | {
      readonly phase: 'awaited';
      readonly operation: OrderOperation;
      readonly rejection: OrderOperation | undefined;
    }
  /** `neverArrived`: the shop has never heard of it, so that the way on is to send it again. */
  | { readonly phase: 'unanswered'; readonly operation: OrderOperation; readonly neverArrived: boolean }
  | { readonly phase: 'refused'; readonly operation: OrderOperation; readonly rejection: OrderOperation }
  /**
   * The shop has taken it. There is no `receipt` yet when it was shown in an earlier run, since the phone does not keep
   * it, and no `operation` any more once the phone has forgotten the order.
   */
  | {
      readonly phase: 'placed';
      readonly operation: OrderOperation | undefined;
      readonly receipt: JsonObject | undefined;
    };

/** The shop has the order, and does not know yet what comes of it. */
class StillOpen extends AuthFailure {
  constructor() {
    super(503, 'ثبت سفارش در حال بررسی است. نتیجه را دوباره بررسی کنید.');
  }
}

interface OrderParts {
  readonly request: CheckoutRequest;
  /** Writes the journal, with `record` in it. */
  readonly save: () => Promise<void>;
  /** The checkout is still there. */
  readonly isActive: () => boolean;
  /** Shows the order that was sent last. Without this, one that was refused, or whose receipt was seen, stands in nobody's way. */
  readonly followsLast: boolean;
}

/** One order, from the wish to its receipt. Whatever gets lost on the way, it is sent under one id and counts once. */
export class CheckoutOrder {
  private readonly _parts: OrderParts;
  private readonly _questions = new Generation();
  private _standing: OrderStanding = { phase: 'none' };
  /** What the phone has noted: that the receipt was seen, and whether something was left to pay. */
  private _noted: 'seen' | 'settled' | undefined;
  /** The order before this one: it is kept until this one takes its place. */
  private _former: { readonly operation: OrderOperation; readonly noted: 'seen' | 'settled' } | undefined;
  private _isFinishing = false;

  constructor(parts: OrderParts) {
    this._parts = parts;
  }

  get standing(): OrderStanding {
    return this._standing;
  }

  get operation(): OrderOperation | undefined {
    return this._standing.phase === 'none' ? undefined : this._standing.operation;
  }

  /** The answer with the order. */
  get receipt(): JsonObject | undefined {
    return this._standing.phase === 'placed' ? this._standing.receipt : undefined;
  }

  get rejection(): OrderOperation | undefined {
    const { phase } = this._standing;
    return phase === 'refused' || phase === 'awaited' ? this._standing.rejection : undefined;
  }

  /** It was sent, or was to be sent, and there is no receipt yet. */
  get isOpen(): boolean {
    return this.operation !== undefined && this.receipt === undefined;
  }

  /** What the journal holds of it; without the present one, of the one before. */
  record({ isGivenUp = false } = {}): JsonObject {
    const { _noted: noted, _former: former, operation, rejection } = this;
    if (isGivenUp || !operation)
      return former ? { operation: { ...former.operation }, ...notes(former.noted) } : {};
    return {
      operation: { ...operation },
      ...notes(noted),
      ...(rejection && { rejection: { ...rejection } }),
    };
  }

  /** Takes up what the journal holds. */
  restore({ operation: kept, rejection, receipt_seen: isSeen, order_settled: isSettled }: JsonObject): void {
    const operation = isFilled(kept) ? Object.freeze({ ...kept }) : undefined;
    const noted = isSeen !== true ? undefined : isSettled === true ? 'settled' : 'seen';
    if (!operation) return;
    const isRefused = isRejection(operation, rejection);
    if (!this._parts.followsLast) {
      if (isRefused) return; // she was told, and begins anew
      if (noted) {
        this._former = { operation, noted };
        return;
      }
    }
    this._noted = noted;
    this._standing =
      noted && !isRefused
        ? { phase: 'placed', operation, receipt: undefined }
        : {
            phase: 'awaited',
            operation,
            rejection: isRefused ? Object.freeze(objectMap(rejection)) : undefined,
          };
  }

  /** Nothing leaves the phone before the phone would remember it: when it can't, there is no order. */
  async place(quoteId: string | undefined, termsAccepted: boolean): Promise<void> {
    const operation = Object.freeze({
      operation_id: requestUuid(),
      quote_id: quoteId ?? null,
      terms_accepted: termsAccepted,
    });
    this._standing = { phase: 'awaited', operation, rejection: undefined };
    this._noted = undefined;
    try {
      await this._parts.save();
    } catch (error) {
      this._standing = { phase: 'none' };
      throw error;
    }
    await this._send(operation);
  }

  /** Sends the same order again, under its id. */
  async resend(): Promise<void> {
    const { operation } = this;
    if (!operation) return;
    await this._parts.save().catch(() => undefined); // the phone remembers it since it was sent first
    await this._send(operation);
  }

  /** Asks what has become of it. The run is stale as soon as something newer is asked or sent. */
  ask(): { reply: Promise<JsonObject>; run: Run } {
    const run = this._questions.next();
    const id = textForm(this.operation?.operation_id);
    const isKnown = /^[a-f0-9-]{36}$/.test(id);
    const reply = isKnown
      ? this._parts.request('GET', `/checkout/operations/${id}`)
      : Promise.reject(new AuthFailure(400, 'شناسه پیگیری سفارش معتبر نیست.'));
    return { reply, run };
  }

  /** The same, and takes over the answer. */
  async learn(): Promise<void> {
    const reply = await this.ask().reply.catch((error: unknown) => {
      this.askingFailed(error);
      throw error;
    });
    if (this._parts.isActive()) await this.accept(reply);
  }

  askingFailed(error: unknown): void {
    const { operation } = this;
    const isWaiting = this._standing.phase === 'awaited' || this._standing.phase === 'unanswered';
    if (isWaiting && operation && !this.rejection && neverArrived(error))
      this._standing = { phase: 'unanswered', operation, neverArrived: true };
  }

  /** Takes over what the shop has told of the order. */
  async accept(reply: JsonObject): Promise<void> {
    const { operation } = this;
    if (!operation || reply.operation_id !== operation.operation_id)
      throw new AuthFailure(502, 'پاسخ ثبت سفارش معتبر نیست. نتیجه را بررسی کنید.');
    this._mayHaveArrived();
    if (this.isRefusal(reply)) await this.refuse(reply);
    else if (!isFilled(reply.order)) throw new StillOpen();
    else {
      this.renew(reply);
      // Whoever is just leaving the receipt for good has the last word.
      if (!this._isFinishing) await this._parts.save();
    }
  }

  /** A newer receipt takes the place of the old one; an answer without an order says nothing against it. */
  renew(reply: JsonObject): void {
    const { operation } = this;
    if (operation && reply.operation_id === operation.operation_id && isFilled(reply.order))
      this._standing = { phase: 'placed', operation, receipt: reply };
  }

  isRefusal(answer: unknown): boolean {
    const { operation } = this;
    return operation !== undefined && this.isOpen && isRejection(operation, answer);
  }

  async refuse(answer: JsonObject): Promise<void> {
    const { operation, _standing: before } = this;
    if (!this._parts.isActive() || !operation) return;
    this._standing = { phase: 'refused', operation, rejection: rejectionRecord(operation, answer) };
    try {
      await this._parts.save();
    } catch (error) {
      this._standing = before;
      throw error;
    }
  }

  /** The first request has ended: from now on it is for the shopper to find out what is not known. */
  endWait(): void {
    const { _standing: standing } = this;
    if (standing.phase !== 'awaited') return;
    const { operation, rejection } = standing;
    this._standing = rejection
      ? { phase: 'refused', operation, rejection }
      : { phase: 'unanswered', operation, neverArrived: false };
  }

  /** Only what the page has shown was seen: a phone that dies before that shows the receipt next time. */
  noteReceipt(): void {
    const { receipt, operation } = this;
    if (!receipt || !operation || this._isFinishing || !this._parts.isActive()) return;
    const noted = awaitsPayment(objectMap(receipt.payment)) ? 'seen' : 'settled';
    if (noted === this._noted) return;
    this._noted = noted;
    this._parts.save().catch(() => undefined); // then it is shown once more
  }

  /** The shopper begins anew; the journal has let go of it before. */
  giveUp(): void {
    this._standing = { phase: 'none' };
  }

  /** The phone forgets the order while `forget` runs, unless that fails; its receipt stays as long as it is looked at. */
  async finish(forget: () => Promise<void>): Promise<void> {
    this._isFinishing = true;
    try {
      await forget();
      this._standing = { phase: 'placed', operation: undefined, receipt: this.receipt };
      this._former = undefined;
    } finally {
      this._isFinishing = false;
    }
  }

  private async _send(operation: OrderOperation): Promise<void> {
    const { request, isActive } = this._parts;
    this._questions.next(); // what was heard of it before counts no more
    try {
      const reply = await request('POST', '/checkout', { body: { ...operation } });
      if (isActive()) await this.accept(reply);
    } finally {
      this._mayHaveArrived();
    }
  }

  private _mayHaveArrived(): void {
    if (this._standing.phase === 'unanswered') this._standing = { ...this._standing, neverArrived: false };
  }
}

function notes(noted: 'seen' | 'settled' | undefined): JsonObject {
  return { ...(noted && { receipt_seen: true }), ...(noted === 'settled' && { order_settled: true }) };
}
