import type { AppState } from '../../../app-state/app-state.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { type Clock, systemClock, type Timer } from '../../../base/clock.ts';
import { FormatError } from '../../../base/errors.ts';
import type { ApplicationState, Device } from '../../../platform/platform.ts';
import { afterFrame, afterTask } from '../../../toolkit/frames.ts';
import type { StackRoute } from '../../../toolkit/pages/stack-route.ts';
import {
  type ExchangeBatch,
  type ExchangeLine,
  longestPayload,
  mostLines,
  payloadOf,
} from '../exchange-batch.ts';
import { canReadOrder, mayExchange } from '../exchange-permission.ts';
import type { ExchangeSource } from '../exchange-source.ts';
import { LineExchange } from '../line-exchange.ts';

/** What an exchange is about; it stays the same as long as its page is open. */
export interface ExchangeView {
  readonly hub: Pick<AppState, 'auth' | 'cartLines' | 'knownProducts' | 'addListener' | 'removeListener'>;
  /** What is offered; nothing when this phone receives. */
  readonly source: ExchangeSource | undefined;
  /** The lines are those of the cart, and hold only as long as it has them. */
  readonly fromCart: boolean;
  /** The session that has begun; nothing when nobody was signed in. */
  readonly owner: string | undefined;
  readonly ownerExpiresAt: number | undefined;
  readonly exchange: Pick<LineExchange, 'createPairing' | 'seal' | 'open'>;
  /** Tells the phone that the exchange is over; more than once makes no difference. */
  readonly close: () => Promise<void>;
}

/** The phone's camera, on behalf of the exchange's page. */
export interface PeerCamera {
  readonly prepare: () => Promise<boolean>;
  readonly scanPairing: () => Promise<string | undefined>;
  readonly scanEnvelope: () => Promise<string | undefined>;
}

export interface ExchangeSurroundings {
  readonly camera: PeerCamera;
  readonly device: Pick<Device, 'state' | 'addListener' | 'removeListener'>;
  readonly route: Pick<StackRoute, 'close' | 'result'> | undefined;
  readonly clock?: Clock;
}

/** A sender goes from `choose` to `reply`, a receiver from `pairing` to `receipt`. */
export type ExchangeStage = 'choose' | 'review' | 'pairing' | 'reply' | 'preview' | 'receipt' | 'failed';

const longestLifeMs = 180_000;
const outOfSight: readonly ApplicationState[] = ['hidden', 'paused', 'detached'];
const incomplete = 'تبادل انجام نشد. کد ممکن است اشتباه یا منقضی شده باشد. با کد دریافت تازه‌ای شروع کنید.';
const timedOut = 'زمان تبادل به پایان رسید. با کد دریافت تازه‌ای شروع کنید.';

/**
 * Leads through one exchange. It belongs to the session that was there when it began: whatever changes about that
 * closes the page. Codes and lists are forgotten when the exchange fails, ends or is left.
 */
export class ExchangeViewState extends ChangeNotifier {
  readonly view: ExchangeView;
  readonly clock: Clock;
  private readonly _surroundings: ExchangeSurroundings;
  private _stage: ExchangeStage;
  private _selected: ReadonlySet<number> = new Set();
  private _left = false;
  private _busy = false;
  private _deadline: number | undefined;
  private _clock: Timer | undefined;
  private _sessionTimer: Timer | undefined;
  private _peerPairing: string | undefined;
  private _qr: string | undefined;
  private _batch: ExchangeBatch | undefined;
  private _failure: string | undefined;

  constructor(view: ExchangeView, surroundings: ExchangeSurroundings) {
    super();
    this.view = view;
    this._surroundings = surroundings;
    this.clock = surroundings.clock ?? systemClock;
    this._stage = view.source ? 'choose' : 'pairing';
  }

  get stage(): ExchangeStage {
    return this._stage;
  }

  /** The products that the sender has ticked. */
  get selected(): ReadonlySet<number> {
    return this._selected;
  }

  /** The page is on its way out. */
  get left(): boolean {
    return this._left;
  }

  get busy(): boolean {
    return this._busy;
  }

  /** When the exchange ends, in milliseconds since 1970; nothing before there is a code. */
  get deadline(): number | undefined {
    return this._deadline;
  }

  /** The code to show to the other phone. */
  get qr(): string | undefined {
    return this._qr;
  }

  get batch(): ExchangeBatch | undefined {
    return this._batch;
  }

  get failure(): string | undefined {
    return this._failure;
  }

  /** What there is to read: what is passed, or what can be chosen. */
  get lines(): readonly ExchangeLine[] {
    if (this._batch) return this._batch.lines;
    return this._stage === 'choose' ? (this.view.source?.lines ?? []) : [];
  }

  /** The ticked lines don't fit into one code. */
  get tooLarge(): boolean {
    const chosen = this._chosen();
    return chosen !== undefined && payloadOf(chosen).length > longestPayload;
  }

  mayToggle({ productId }: ExchangeLine): boolean {
    return !this._busy && (this._selected.has(productId) || this._selected.size < mostLines);
  }

  toggle(line: ExchangeLine): void {
    if (this._stage !== 'choose' || !this.mayToggle(line)) return;
    const selected = new Set(this._selected);
    if (!selected.delete(line.productId)) selected.add(line.productId);
    this._selected = selected;
    this.notifyListeners();
  }

  /** Begins to watch what the exchange depends on; a receiver's code is made once the page is there. */
  start(): void {
    const { hub, fromCart, ownerExpiresAt, source } = this.view;
    const { device, route } = this._surroundings;
    device.addListener(this._deviceChanged);
    hub.auth.addListener(this._ownerChanged);
    if (fromCart) hub.addListener(this._ownerChanged);
    if (ownerExpiresAt !== undefined) {
      this._sessionTimer = this.clock.after(ownerExpiresAt - this.clock.now(), () => this.leave());
    }
    void route?.result.then(() => this._end());
    this._deviceChanged();
    this._ownerChanged();
    if (!source) afterFrame(() => void this._run(() => this._pair()));
  }

  /** A sender takes the code that the receiver shows. */
  scanPeer(): Promise<void> {
    return this._run(async () => {
      const { camera } = this._surroundings;
      if (!(await camera.prepare()) || !this._isCurrent()) return;
      const pairing = await camera.scanPairing();
      if (!this._isCurrent() || pairing === undefined) return;
      this._startClock(pairing);
      this._peerPairing = pairing;
      this._batch = this._chosen();
      this._stage = 'review';
    });
  }

  /** The sender has seen what is passed and agrees. */
  approve(): Promise<void> {
    return this._run(async () => {
      const { _peerPairing: pairing, _batch: batch } = this;
      if (pairing === undefined || !batch) return;
      const envelope = await this.view.exchange.seal(pairing, batch);
      if (!this._isCurrent()) return;
      if (LineExchange.expiresAt(envelope) !== this._deadline) throw new FormatError('Another exchange');
      this._peerPairing = undefined;
      this._batch = undefined;
      this._selected = new Set();
      this._qr = envelope;
      this._stage = 'reply';
    });
  }

  /** A receiver takes the list that the sender shows. */
  scanReply(): Promise<void> {
    return this._run(async () => {
      const envelope = await this._surroundings.camera.scanEnvelope();
      if (!this._isCurrent() || envelope === undefined) return;
      const batch = await this.view.exchange.open(envelope);
      if (!this._isCurrent()) return;
      this._qr = undefined;
      this._batch = batch;
      this._stage = 'preview';
      void this.view.close();
    });
  }

  /** The receiver wants to keep the list in sight. It changes neither cart nor orders. */
  accept(): void {
    if (this._stage !== 'preview' || !this._isCurrent()) return;
    this._stage = 'receipt';
    this.notifyListeners();
  }

  leave(): void {
    if (!this._end()) return;
    afterTask(() => void this._surroundings.route?.close());
  }

  override dispose(): void {
    const { hub } = this.view;
    this._surroundings.device.removeListener(this._deviceChanged);
    hub.auth.removeListener(this._ownerChanged);
    hub.removeListener(this._ownerChanged);
    this._end();
    super.dispose();
  }

  private async _pair(): Promise<void> {
    const pairing = await this.view.exchange.createPairing();
    if (!this._isCurrent()) return;
    this._startClock(pairing);
    this._qr = pairing;
  }

  /** One thing at a time. What fails ends the exchange, unless that is over anyway. */
  private async _run(action: () => Promise<void>): Promise<void> {
    if (this._busy || !this._isCurrent()) return;
    this._busy = true;
    this.notifyListeners();
    try {
      await action();
    } catch {
      if (this._isCurrent()) this._fail(incomplete);
    }
    if (this._left) return;
    this._busy = false;
    this.notifyListeners();
  }

  /** Asked before every step and after every wait. */
  private _isCurrent(): boolean {
    if (this._left || this._stage === 'failed') return false;
    if (!this._hasOwner()) {
      this.leave();
      return false;
    }
    if (this._deadline !== undefined && this._deadline <= this.clock.now()) {
      this._fail(timedOut);
      return false;
    }
    return true;
  }

  private _hasOwner(): boolean {
    const { hub, owner, source, fromCart } = this.view;
    const { auth, cartLines } = hub;
    if (!mayExchange(auth) || auth.signedIn !== (owner !== undefined) || auth.sessionIdentity !== owner) {
      return false;
    }
    if (source?.kind === 'order' && !canReadOrder(auth, owner)) return false;
    if (!fromCart || !source) return true;
    return source.lines.every(({ productId, sku, quantity }) => {
      const line = cartLines.get(productId);
      return line?.quantity === quantity && line.product.id === productId && line.product.sku === sku;
    });
  }

  private _startClock(code: string): void {
    const deadline = LineExchange.expiresAt(code);
    const leftMs = deadline - this.clock.now();
    if (leftMs <= 0 || leftMs > longestLifeMs) throw new FormatError('Not a code of this moment');
    this._deadline = deadline;
    this._clock?.cancel();
    this._clock = this.clock.after(leftMs, () => this._fail(timedOut));
  }

  private _chosen(): ExchangeBatch | undefined {
    const { source } = this.view;
    if (!source) return undefined;
    const lines = source.lines.filter(({ productId }) => this._selected.has(productId));
    return { kind: source.kind, lines };
  }

  private _fail(message: string): void {
    if (this._left) return;
    this._wipe();
    this._stage = 'failed';
    this._failure = message;
    this.notifyListeners();
  }

  /** False when it had ended before. Gives no notice: nobody should see the page change on its way out. */
  private _end(): boolean {
    if (this._left) return false;
    this._left = true;
    this._wipe();
    return true;
  }

  private _wipe(): void {
    this._clock?.cancel();
    this._sessionTimer?.cancel();
    this._peerPairing = undefined;
    this._qr = undefined;
    this._batch = undefined;
    this._selected = new Set();
    void this.view.close();
  }

  private readonly _ownerChanged = (): void => {
    if (!this._left && !this._hasOwner()) this.leave();
  };

  private readonly _deviceChanged = (): void => {
    if (outOfSight.includes(this._surroundings.device.state)) this.leave();
  };
}
