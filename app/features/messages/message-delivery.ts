import { FormatError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { isPassing } from '../../data/passing-failure.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { neverArrived } from '../../data/session/never-arrived.ts';
import type { MessageGateway } from './message-gateway.ts';
import { type MessageOperation, requestOf } from './message-operation.ts';

/** Where a message stands that was sent. */
export type MessageStanding =
  | { readonly phase: 'none' }
  /** It is being recorded, or its first request is on its way. */
  | { readonly phase: 'awaited'; readonly operation: MessageOperation }
  | {
      readonly phase: 'unanswered';
      readonly operation: MessageOperation;
      /** The shop is being asked about it, or is getting it again. */
      readonly isAsked: boolean;
      /** It arrives without the shopper's doing, as soon as the shop can be reached. */
      readonly goesOn: boolean;
      /** The shop has never heard of it. */
      readonly neverArrived: boolean;
      /** The shop has it, and has yet to decide on it. */
      readonly isWithShop: boolean;
    };

/** How a message is brought to its end. */
type Way = 'send' | 'find' | 'findOrSend';

interface DeliveryParts {
  readonly gateway: Pick<MessageGateway, 'request'>;
  readonly isActive: () => boolean;
  /** Writes the phone's record, with `pending` in it. */
  readonly save: () => Promise<void>;
  readonly changed: () => void;
  /** Says what went wrong, or that nothing is wrong any more. */
  readonly tell: (error: string | undefined) => void;
  readonly wordsFor: (error: unknown) => string;
  /** Takes over what the shop has made of it; fails when the receipt is none. */
  readonly accept: (operation: MessageOperation, receipt: JsonObject) => void;
  readonly refuse: (receipt: JsonObject) => void;
}

/**
 * The way of one message to the shop. It is recorded before it leaves. Without an answer it stays recorded under its
 * id: the shop is asked what has become of it, or gets the very same again, so that no message arrives twice.
 */
export class MessageDelivery {
  private readonly _parts: DeliveryParts;
  private _standing: MessageStanding = { phase: 'none' };

  constructor(parts: DeliveryParts) {
    this._parts = parts;
  }

  get standing(): MessageStanding {
    return this._standing;
  }

  /** What the record holds of it: empty when nothing is on its way. */
  get pending(): MessageOperation {
    return this._standing.phase === 'none' ? {} : this._standing.operation;
  }

  get isOpen(): boolean {
    return this._standing.phase !== 'none';
  }

  get isBusy(): boolean {
    const { _standing: standing } = this;
    return standing.phase === 'awaited' || (standing.phase === 'unanswered' && standing.isAsked);
  }

  get goesOn(): boolean {
    return this._standing.phase === 'unanswered' && this._standing.goesOn;
  }

  /** It only waits for the line, as far as anybody knows. */
  get waitsForLine(): boolean {
    const { _standing: standing } = this;
    return standing.phase === 'unanswered' && standing.goesOn && !standing.isWithShop;
  }

  /** Takes up what an earlier page or run has recorded. */
  restore(operation: MessageOperation): void {
    if (Object.keys(operation).length === 0) return;
    const goesOn = requestOf(operation) !== undefined;
    this._standing = {
      phase: 'unanswered',
      operation,
      isAsked: false,
      goesOn,
      neverArrived: false,
      isWithShop: false,
    };
  }

  /** True when the shop has it. Nothing leaves the phone before the phone would remember it. */
  async begin(operation: MessageOperation): Promise<boolean> {
    const { save, changed, isActive, tell } = this._parts;
    this._standing = { phase: 'awaited', operation };
    changed();
    const isStored = await save().then(
      () => true,
      () => false,
    );
    // Otherwise the phone has remembered another one, which comes first.
    const isMine = this.pending === operation;
    if (isStored && isMine && isActive()) return this._settle('send');
    if (!isStored) {
      if (isMine) this._standing = { phase: 'none' };
      tell('ذخیره پیام انجام نشد. دوباره تلاش کنید.');
    }
    changed();
    return false;
  }

  /** Sends it again: the shop takes an id once, however often it comes. */
  async retry(): Promise<boolean> {
    if (!this._maySettle()) return false;
    if (requestOf(this.pending)) return this._settle('send');
    this._parts.tell('اطلاعات پیام در انتظار ارسال معتبر نیست.');
    this._parts.changed();
    return false;
  }

  /** Asks the shop what has become of it. */
  async recover(): Promise<boolean> {
    return this._maySettle() && this._settle('find');
  }

  /** Brings it to its end by itself, and shows nothing of that until it has worked. */
  async goOn(): Promise<boolean> {
    return this.goesOn && this._maySettle() && this._settle('findOrSend', { quietly: true });
  }

  private _maySettle(): boolean {
    if (this.isBusy) this._parts.changed(); // also what goes on quietly, now that the shopper asks for it
    return this._parts.isActive() && this.isOpen && !this.isBusy;
  }

  private async _settle(way: Way, { quietly = false } = {}): Promise<boolean> {
    const { isActive, tell, changed } = this._parts;
    this._note({ isAsked: true });
    if (!quietly) {
      tell(undefined);
      changed();
    }
    let isAccepted = false;
    try {
      const receipt = await this._ask(way);
      if (isActive()) isAccepted = await this._take(receipt);
    } catch (error) {
      if (isActive()) await this._failed(error, way);
    }
    this._endWait();
    changed();
    return isAccepted;
  }

  private async _ask(way: Way): Promise<JsonObject> {
    if (way === 'send') return this._send();
    try {
      const id = encodeURIComponent(String(this.pending.operation_id));
      return await this._parts.gateway.request('GET', `/account/messages/operations/${id}`);
    } catch (error) {
      if (way === 'find' || !neverArrived(error)) throw error;
      return this._send();
    }
  }

  private async _send(): Promise<JsonObject> {
    const request = requestOf(this.pending);
    if (!request) throw new FormatError('Unreadable support operation');
    this._note({ neverArrived: false });
    return this._parts.gateway.request('POST', request.endpoint, request.payload);
  }

  /** Takes over what the shop has decided. What can't be recorded now is asked for again by the next run. */
  private async _take(receipt: JsonObject): Promise<boolean> {
    const { pending } = this;
    if (receipt.operation_id !== pending.operation_id) throw new FormatError('Wrong support operation');
    const { accept, refuse, tell, save } = this._parts;
    const status = receipt.operation_status;
    if (status === 'accepted') {
      accept(pending, receipt);
      this._standing = { phase: 'none' };
      tell(undefined);
    } else if (status === 'rejected') {
      this._standing = { phase: 'none' };
      refuse(receipt);
    } else {
      this._endWait();
      this._note({ goesOn: true, neverArrived: false, isWithShop: true });
      tell('نتیجه ارسال هنوز در حال بررسی است.');
    }
    await save().catch(() => undefined);
    return status === 'accepted';
  }

  private async _failed(error: unknown, way: Way): Promise<void> {
    const { tell, wordsFor, save } = this._parts;
    this._endWait();
    if (way === 'find' && neverArrived(error)) {
      // It is shown with how it stands.
      this._note({ neverArrived: true, goesOn: requestOf(this.pending) !== undefined, isWithShop: false });
      return;
    }
    if (error instanceof AuthFailure) {
      const { operation_status: status, operation_id: id } = error.body;
      if (status === 'rejected' && id === this.pending.operation_id) await this._take(error.body);
    }
    this._note({ goesOn: isPassing(error), isWithShop: false });
    // What is wrong with a refusal is told by the failure that it came with.
    tell(wordsFor(error));
    if (way === 'find') return;
    await save().catch(() => {
      if (this.isOpen) tell('پیام محفوظ است، اما ذخیره آخرین وضعیت انجام نشد. نتیجه را دوباره بررسی کنید.');
    });
  }

  /** From now on it is open what has become of it. */
  private _endWait(): void {
    const { _standing: standing } = this;
    if (standing.phase === 'awaited') this.restore(standing.operation);
    else this._note({ isAsked: false });
  }

  private _note(news: Partial<Omit<MessageStanding & { phase: 'unanswered' }, 'phase' | 'operation'>>): void {
    if (this._standing.phase === 'unanswered') this._standing = { ...this._standing, ...news };
  }
}
