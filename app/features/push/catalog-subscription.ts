/*
 * Keeps three things in line: the shopper's choice stored by the phone, the topic subscription at
 * the push service, and the flags that listeners read. `sync` is the way in for a new choice and
 * for a plain check; it reads the phone's status and then subscribes, unsubscribes or leaves
 * things alone. Whether the shop offers the feature is asked of `_capability` at each use, so its
 * answer may change between calls.
 */
import { ChangeNotifier } from '../../base/change-notifier.ts';
import { StateError } from '../../base/errors.ts';
import { objectMap } from '../../base/json.ts';
import type { Channels } from '../../platform/platform.ts';
import type { FirebasePushTransport } from './firebase-push-transport.ts';

export const catalogRefreshChannel = 'zelvora/catalog_refresh';

/** Subscription to the push topic that has the phone renew the offline catalog each day. */
export class CatalogSubscription extends ChangeNotifier {
  private readonly _transport: FirebasePushTransport;
  private readonly _channels: Channels;
  private readonly _capability: () => boolean | undefined;
  private _qualified = false;
  private _retired = false;
  private _available = false;
  private _requested = false;
  private _busy = false;
  private _failed = false;
  private _subscribed = false;

  /** `capability` tells whether the shop offers it; nothing when that is not known. */
  constructor(transport: FirebasePushTransport, capability: () => boolean | undefined) {
    super();
    this._transport = transport;
    this._channels = transport.channels;
    this._capability = capability;
  }

  get enabled(): boolean {
    return this._capability() === true || this.trial;
  }

  /** The phone may try it before the shop offers it to everybody. */
  get trial(): boolean {
    // Needs a definite `false`. While the capability is unknown there is neither a trial nor a
    // general offer.
    return this._qualified && this._capability() === false;
  }

  get trialReady(): boolean {
    return this.trial && this._requested && this._subscribed && !this._busy && !this._failed;
  }

  get trialStatus(): { requested: boolean; subscribed: boolean; retired: boolean; dark: boolean } {
    return {
      requested: this._requested,
      subscribed: this._subscribed,
      retired: this._retired,
      dark: this._capability() === false,
    };
  }

  /** The settings offer it. */
  get visible(): boolean {
    // A shopper who asked for it still sees the setting after the offer has ended, and so can turn
    // it off.
    return this._available && (this.enabled || this._requested || this._failed);
  }

  get requested(): boolean {
    return this._requested;
  }

  get busy(): boolean {
    return this._busy;
  }

  get failed(): boolean {
    return this._failed;
  }

  /**
   * Qualifying counts only while the shop says no: `qualify(true)` returns false when the
   * capability is true or unknown.
   */
  qualify(value: boolean): boolean {
    this._qualified = value && this._capability() === false;
    this.notifyListeners();
    return this._qualified;
  }

  /** Brings the subscription in line with the shopper's choice; `enable` is a new one. */
  async sync({ enable }: { enable?: boolean } = {}): Promise<void> {
    // A call during a running one is dropped, not queued. Turning on needs an offer, but turning
    // off goes through without one.
    if (this._busy || (enable === true && !this.enabled)) return;
    this._busy = true;
    this._failed = false;
    this.notifyListeners();
    try {
      await this._bringInLine(enable);
    } catch {
      this._failed = true;
    } finally {
      this._busy = false;
      this.notifyListeners();
    }
  }

  private async _bringInLine(enable: boolean | undefined): Promise<void> {
    if (enable !== undefined) {
      // The choice is stored before the topic is touched, and anything but `true` stops the work
      // there.
      const stored = await this._channels.invoke(catalogRefreshChannel, 'setRequested', enable);
      if (stored !== true) throw new StateError('consent');
      // A new choice forgets the earlier subscription, so that turning on again subscribes again.
      this._subscribed = false;
      this._retired = false;
    }
    const status = objectMap(await this._channels.invoke(catalogRefreshChannel, 'status'));
    this._available = status.available === true && status.topic === 'zelvora_catalog_refresh';
    this._requested = status.requested === true;
    if (!this._available) return;
    // `_subscribed` spares later checks a repeated request to the service.
    if (this._requested && this.enabled && !this._subscribed) {
      await this._transport.catalogTopicEnabled(true);
      this._subscribed = true;
    } else if (!this._requested && status.retiring === true) {
      // The phone hears of the retirement only after the topic has been left; if leaving fails, it
      // is not told.
      await this._transport.catalogTopicEnabled(false);
      if ((await this._channels.invoke(catalogRefreshChannel, 'retired')) !== true)
        throw new StateError('retirement');
      this._retired = true;
    }
  }
}
