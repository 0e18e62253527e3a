import type { Clock, Timer } from '../../base/clock.ts';
import type { CatalogReadRetry } from '../../data/catalog-read-retry.ts';
import type { PdpViewerPresence } from '../../data/live/pdp-viewer-presence.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { ClientSupportController } from '../../features/updates/client-support/client-support-controller.ts';
import { DistributionPolicy } from '../../features/updates/distribution-policy.ts';
import type { CatalogSafety } from '../catalog/catalog-safety.ts';
import type { ReplicaSchedule } from '../catalog/replica-schedule.ts';
import type { Collections } from '../collections/collections.ts';
import type { AccountNews } from '../events/account-news.ts';
import type { LiveConnections } from '../events/live-connections.ts';
import type { PushServices } from '../events/push-services.ts';
import type { Recovery } from '../events/recovery.ts';
import type { StoryFeed } from '../events/story-feed.ts';
import type { Bootstrap } from './bootstrap.ts';
import type { BootstrapLoad } from './bootstrap-load.ts';
import type { DeviceReport } from './device-report.ts';

interface Surroundings {
  readonly clock: Clock;
  readonly auth: AuthController;
  readonly clientSupport: ClientSupportController;
  readonly bootstrap: Bootstrap;
  readonly bootstrapLoad: BootstrapLoad;
  readonly presence: PdpViewerPresence;
  readonly readRetry: Pick<CatalogReadRetry, 'reset'>;
  readonly collections: Collections;
  readonly live: Pick<LiveConnections, 'lookAround' | 'connect' | 'followShopper' | 'socketNumber'>;
  readonly recovery: Pick<Recovery, 'tryNow'>;
  readonly stories: StoryFeed;
  readonly pushes: PushServices;
  readonly news: Pick<AccountNews, 'refreshInbox'>;
  readonly report: Pick<DeviceReport, 'send'>;
  readonly safety: Pick<CatalogSafety, 'resume'>;
  readonly replica: Pick<ReplicaSchedule, 'schedule'>;
}

/** Whoever was away no longer than this has missed no more than somebody who has stayed. */
const longestMoment = 30_000;

/** Foreground and background: what leaving the application and coming back mean for everything else. */
export class Lifecycle {
  private readonly _hub: Surroundings;
  private _isForeground = true;
  private _isNear = true;
  /** When the shopper left, and on which websocket the shop spoke then. */
  private _left: { readonly at: number; readonly socket: number | undefined } | undefined;
  private _farewell: Timer | undefined;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  get isForeground(): boolean {
    return this._isForeground;
  }

  /** The shopper is there, or has left only a moment ago. */
  get isNear(): boolean {
    return this._isNear;
  }

  /** Every return renews what may have changed, also when the application had not quite left. */
  set(foreground: boolean): void {
    const { auth, clientSupport, readRetry, collections, live } = this._hub;
    const lastSocket = foreground ? this._return() : undefined;
    if (!foreground) this._leave();
    this._isForeground = foreground;
    auth.setNativeAccountForeground(foreground);
    clientSupport.setForeground(foreground);
    this.syncPresence();
    if (!foreground) readRetry.reset();
    collections.foreground = foreground;
    live.connect();
    if (foreground) this._resume(lastSocket !== undefined && lastSocket === live.socketNumber);
  }

  /** The shop tells how many look at a product. */
  get countsViewers(): boolean {
    return this._hub.bootstrap.flag('viewer_presence') === true;
  }

  /** Viewers are told of only while the shop wants to know and the shopper looks. */
  syncPresence(): void {
    this._hub.presence.updateEnvironment(this._isForeground && this.countsViewers);
  }

  /** Asks the shop to describe itself, now and then, so that updates are heard of. */
  refreshUpdateChannel(): void {
    const { bootstrapLoad } = this._hub;
    if (this._isForeground && DistributionPolicy.current.directUpdates && bootstrapLoad.isDue) {
      void bootstrapLoad.run({ collections: false });
    }
  }

  private _leave(): void {
    const { clock, live } = this._hub;
    if (this._left) return;
    this._left = { at: clock.now(), socket: live.socketNumber };
    this._farewell = clock.after(longestMoment, () => this._goAway());
  }

  /** The websocket on which the shop spoke when the shopper left, if that was a moment ago. */
  private _return(): number | undefined {
    const left = this._left;
    // No timer tells if the page stood still.
    if (left && Math.abs(this._hub.clock.now() - left.at) >= longestMoment) this._goAway();
    const socket = this._isNear ? left?.socket : undefined;
    this._farewell?.cancel();
    this._left = undefined;
    this._isNear = true;
    return socket;
  }

  private _goAway(): void {
    this._isNear = false;
    this._hub.live.followShopper();
  }

  /** `heardAll`: the shopper was away for a moment, in which the shop went on telling what it sells. */
  private _resume(heardAll: boolean): void {
    const { auth, bootstrapLoad, collections, stories, pushes, news, report, safety, replica, live } =
      this._hub;
    if (auth.hasAccount) auth.refreshProfile().catch(() => undefined); // then the last known profile stays
    this._hub.recovery.tryNow();
    stories.syncPush();
    pushes.controller?.refreshBadge();
    news.refreshInbox();
    pushes.syncReleases();
    pushes.resume();
    const hasOpenedStory = pushes.stories?.openedStoryId !== undefined;
    // An opened story reads the newest description itself.
    if (!pushes.stories || hasOpenedStory || stories.isFresh) this.refreshUpdateChannel();
    else void bootstrapLoad.run({ collections: false });
    void report.send();
    collections.invalidate({ cart: false });
    if (heardAll) safety.resume();
    else live.lookAround();
    replica.schedule();
  }
}
