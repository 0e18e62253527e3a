import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { Generation } from '../../base/generation.ts';
import { PassLoop } from '../../base/pass-loop.ts';
import { requestUuid } from '../../base/uuid.ts';
import type { StoreRepository } from '../store-repository.ts';
import type { ViewerCounts } from '../viewer-counts.ts';

const defaultHeartbeat = 15_000;

/** Presence on a product's page: tells the shop which one is open here, and knows how many others look at it. */
export class PdpViewerPresence extends ChangeNotifier {
  private readonly _tabId = requestUuid().replaceAll('-', '');
  private readonly _write: StoreRepository['writeViewerPresence'];
  private readonly _onTarget: (productId: number | undefined) => void;
  private readonly _clock: Clock;
  private readonly _targets = new Generation();
  private readonly _writes = new PassLoop(() => this._announce());
  private _enabled = false;
  private _owner: object | undefined;
  private _requestedProduct: number | undefined;
  private _target: number | undefined;
  private _announced: number | undefined;
  private _counts: ViewerCounts | undefined;
  private _heartbeat: Timer | undefined;
  private _expiry: Timer | undefined;

  constructor(options: {
    write: StoreRepository['writeViewerPresence'];
    /** Hears which product's viewers are wanted, or that none are. */
    onTarget: (productId: number | undefined) => void;
    clock?: Clock;
  }) {
    super();
    this._write = options.write;
    this._onTarget = options.onTarget;
    this._clock = options.clock ?? systemClock;
  }

  /** The product that the shopper looks at, while presence may be told. */
  get target(): number | undefined {
    return this._target;
  }

  get counts(): ViewerCounts | undefined {
    return this._counts;
  }

  /** A screen shows a product; the newest screen counts. */
  present(screen: object, productId: number): void {
    if (productId <= 0) {
      this.suspend(screen);
      return;
    }
    this._owner = screen;
    this._requestedProduct = productId;
    this._setTarget();
  }

  /** A screen no longer shows its product. One that a newer screen has replaced has no say. */
  suspend(screen: object): void {
    if (screen !== this._owner) return;
    this._owner = undefined;
    this._requestedProduct = undefined;
    this._setTarget();
  }

  /** Presence is told only while the shop wants to know and the shopper is there. */
  updateEnvironment(enabled: boolean): void {
    this._enabled = enabled;
    this._setTarget();
  }

  /** Tells the shop again at once, because it may have missed something. */
  reconcile(): void {
    if (this._target === undefined) return;
    this._heartbeat?.cancel();
    void this._writes.request();
  }

  /** Takes counts that the shop sent by itself, when they are newer than those on show. */
  observe(counts: ViewerCounts): void {
    if (!this._counts || counts.productId !== this._target) return;
    if (counts.sampledAt > this._counts.sampledAt) this._display(counts);
  }

  private _setTarget(): void {
    const target = this._enabled ? this._requestedProduct : undefined;
    if (target === this._target) return;
    this._target = target;
    this._targets.end();
    this._heartbeat?.cancel();
    this._expiry?.cancel();
    this._display(undefined);
    this._onTarget(target);
    void this._writes.request();
  }

  private async _announce(): Promise<void> {
    const target = this._target;
    const former = this._announced;
    if (former !== undefined && former !== target) {
      this._announced = undefined;
      // The shop forgets a silent viewer by itself.
      await this._write(former, this._tabId, false).catch(() => undefined);
    }
    if (target === undefined || target !== this._target) return;
    this._announced = target;
    const watch = this._targets.join();
    const began = this._clock.monotonic();
    // Without an answer the counts on show stay until their time is over.
    const receipt = await this._write(target, this._tabId, true).catch(() => undefined);
    if (watch.stale) return;
    if (receipt) {
      if (!this._counts || receipt.counts.sampledAt >= this._counts.sampledAt) this._display(receipt.counts);
      this._expiry?.cancel();
      const left = receipt.ttl - (this._clock.monotonic() - began);
      this._expiry = this._clock.after(left, () => this._display(undefined));
    }
    this._heartbeat?.cancel();
    const wait = receipt?.heartbeat ?? defaultHeartbeat;
    this._heartbeat = this._clock.after(wait, () => void this._writes.request());
  }

  private _display(counts: ViewerCounts | undefined): void {
    const before = this._counts;
    this._counts = counts;
    const isSame =
      before?.productId === counts?.productId &&
      before?.webViewers === counts?.webViewers &&
      before?.appViewers === counts?.appViewers;
    if (!isSame) this.notifyListeners();
  }
}
