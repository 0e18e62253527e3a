import { FormatError } from '../../base/errors.ts';
import { Generation } from '../../base/generation.ts';
import type { JsonObject } from '../../base/json.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { isPassing, neverArrived } from '../../data/shop-failures.ts';
import { type MessageOperation, requestOf } from './message-operation.ts';
import type { ScopedMessages } from './scoped-messages.ts';

interface DeliveryParts {
  /** Writes the phone's record, with `pending` in it. */
  readonly save: () => Promise<void>;
  /** Says what went wrong, or that nothing is wrong any more. */
  readonly tell: (error: string | undefined) => void;
  /** Takes over what the shop has made of the operation; fails when the receipt is none. */
  readonly accept: (operation: MessageOperation, receipt: JsonObject) => void;
  readonly refuse: (receipt: JsonObject) => void;
}

type Ask = () => Promise<JsonObject>;
type OnFailure = (error: unknown) => unknown;

/**
 * Outbox for one write at a time. The operation is journaled with its idempotency key before it is sent, and stays
 * until the shop has decided on it. Only the shopper sends it again.
 */
export class MessageDelivery {
  /** The operation that has no answer yet; empty when there is none. */
  pending: MessageOperation = {};
  busy = false;
  /** The shop was out of reach: it can be asked later what has become of the operation. */
  isCutOff = false;
  private readonly _thread: Pick<ScopedMessages, 'gateway' | 'active' | 'changed' | 'message'>;
  private readonly _parts: DeliveryParts;
  private readonly _questions = new Generation();

  constructor(thread: MessageDelivery['_thread'], parts: DeliveryParts) {
    this._thread = thread;
    this._parts = parts;
  }

  get isOpen(): boolean {
    return Object.keys(this.pending).length > 0;
  }

  /** Takes up what the journal holds from an earlier visit. */
  restore(pending: MessageOperation): void {
    if (Object.keys(pending).length === 0) return;
    this.pending = pending;
    this.isCutOff = true;
  }

  /** Journals the operation, then sends it. True when the shop has accepted it. */
  async begin(operation: MessageOperation): Promise<boolean> {
    this.pending = operation;
    this.busy = true;
    this._thread.changed();
    try {
      await this._parts.save();
    } catch {
      if (this.pending === operation) this.pending = {};
      this._parts.tell('ذخیره پیام انجام نشد. دوباره تلاش کنید.');
    }
    this.busy = false;
    if (this.pending === operation) return this.send();
    // Not stored; or `save` has found an earlier operation in the journal, which has to be settled first.
    this._thread.changed();
    return false;
  }

  /** Sends the pending operation, for the first time or once more under the same id. */
  async send(): Promise<boolean> {
    const request = requestOf(this.pending);
    if (request) {
      const { endpoint, payload } = request;
      const send = () => this._thread.gateway.request('POST', endpoint, payload);
      return this._settle(send, (error) => this._sendingFailed(error));
    }
    if (this.isOpen) this._parts.tell('اطلاعات پیام در انتظار ارسال معتبر نیست.');
    this._thread.changed();
    return false;
  }

  /** Reads back what has become of the operation. */
  recover(): Promise<boolean> {
    return this._settle(this._readBack, (error) => this._readingFailed(error));
  }

  /** Does what `recover` does, unasked: nothing is shown of it until the shop has answered. */
  async heal(): Promise<void> {
    if (!this.isCutOff || this.busy) return;
    await this._ask(this._readBack, (error) => !isPassing(error) && this._readingFailed(error));
    this._thread.changed();
  }

  private readonly _readBack = (): Promise<JsonObject> => {
    const id = encodeURIComponent(String(this.pending.operation_id));
    return this._thread.gateway.request('GET', `/account/messages/operations/${id}`);
  };

  private async _settle(ask: Ask, onFailure: OnFailure): Promise<boolean> {
    if (!this._thread.active || this.busy || !this.isOpen) return false;
    this.busy = true;
    this._parts.tell(undefined);
    this._thread.changed();
    const isAccepted = await this._ask(ask, onFailure);
    this.busy = false;
    this._thread.changed();
    return isAccepted;
  }

  /** An answer counts only for the newest question. */
  private async _ask(ask: Ask, onFailure: OnFailure): Promise<boolean> {
    const question = this._questions.next();
    const isWanted = () => !question.stale && this._thread.active;
    try {
      const receipt = await ask();
      return isWanted() && (await this._take(receipt));
    } catch (error) {
      if (isWanted()) await onFailure(error);
      return false;
    }
  }

  private async _take(receipt: JsonObject): Promise<boolean> {
    const { accept, refuse, tell, save } = this._parts;
    if (receipt.operation_id !== this.pending.operation_id) throw new FormatError('Wrong support operation');
    const status = receipt.operation_status;
    if (status === 'accepted') {
      accept(this.pending, receipt);
      this.pending = {};
      tell(undefined);
    } else if (status === 'rejected') {
      this.pending = {};
      refuse(receipt);
    } else tell('نتیجه ارسال هنوز در حال بررسی است.');
    this.isCutOff = false;
    // What can't be stored now is read back at the next visit.
    await save().catch(() => undefined);
    return status === 'accepted';
  }

  private async _sendingFailed(error: unknown): Promise<void> {
    const { tell, save } = this._parts;
    if (error instanceof AuthFailure) {
      const { operation_status: status, operation_id: id } = error.body;
      if (status === 'rejected' && id === this.pending.operation_id) await this._take(error.body);
    }
    this.isCutOff = this.isOpen && isPassing(error);
    // What is wrong with a refusal is told by the failure that it came with.
    tell(this._thread.message(error));
    await save().catch(() => {
      if (this.isOpen) tell('پیام محفوظ است، اما ذخیره آخرین وضعیت انجام نشد. نتیجه را دوباره بررسی کنید.');
    });
  }

  private _readingFailed(error: unknown): void {
    this.isCutOff = isPassing(error);
    this._parts.tell(
      neverArrived(error)
        ? 'نتیجه هنوز مشخص نیست. پیام محفوظ است؛ می‌توانید نتیجه را دوباره بررسی کنید.'
        : this._thread.message(error),
    );
  }
}
