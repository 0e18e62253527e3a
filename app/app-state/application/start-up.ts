import type { Clock } from '../../base/clock.ts';
import type { RecentlyViewedSync } from '../../data/collections/recently-viewed-sync.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { TransferManager } from '../../features/transfers/transfer-manager.ts';
import type { ClientSupportController } from '../../features/updates/client-support/client-support-controller.ts';
import { DistributionPolicy } from '../../features/updates/distribution-policy.ts';
import type { CatalogListing } from '../catalog/catalog-listing.ts';
import type { CatalogSafety } from '../catalog/catalog-safety.ts';
import type { ReplicaSchedule } from '../catalog/replica-schedule.ts';
import type { Collections } from '../collections/collections.ts';
import type { ShopperCart } from '../collections/shopper-cart.ts';
import type { LiveConnections } from '../events/live-connections.ts';
import type { PushServices } from '../events/push-services.ts';
import type { BootstrapLoad } from './bootstrap-load.ts';
import type { IdentityChanges } from './identity-changes.ts';
import type { Lifecycle } from './lifecycle.ts';

interface Surroundings {
  readonly auth: AuthController;
  readonly clock: Clock;
  readonly clientSupport: ClientSupportController;
  readonly transfers: TransferManager;
  readonly foreground: boolean;
  readonly lifecycle: Pick<Lifecycle, 'refreshUpdateChannel'>;
  readonly identity: Pick<IdentityChanges, 'tellClientSupport'>;
  readonly bootstrapLoad: Pick<BootstrapLoad, 'run'>;
  readonly listing: Pick<CatalogListing, 'refresh'>;
  readonly live: LiveConnections;
  readonly pushes: Pick<PushServices, 'start'>;
  readonly shopperCart: Pick<ShopperCart, 'restoreCart'>;
  readonly history: Pick<RecentlyViewedSync, 'initialize'>;
  readonly collections: Pick<Collections, 'invalidate'>;
  readonly replica: Pick<ReplicaSchedule, 'schedule'>;
  readonly safety: Pick<CatalogSafety, 'begin'>;
}

const collectionsEvery = 120_000;
const updatesEvery = 900_000;
const replicaDelay = 3000;

/** Start-up sequence: starts everything that runs by itself, in the order of its dependencies. */
export class StartUp {
  private readonly _hub: Surroundings;
  private _run: Promise<void> | undefined;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** Runs once. It fails when a part of it does, but everything that was started goes on. */
  run(): Promise<void> {
    this._run ??= this._start();
    return this._run;
  }

  private async _start(): Promise<void> {
    const {
      auth,
      clientSupport,
      transfers,
      identity,
      bootstrapLoad,
      listing,
      live,
      pushes,
      shopperCart,
      history,
      replica,
      safety,
    } = this._hub;
    identity.tellClientSupport();
    void clientSupport.refresh();
    live.connect();
    live.watchOver();
    this._startTimers();
    const bootstrap = bootstrapLoad.run();
    const restore = auth.restore();
    void Promise.all([bootstrap, restore]).then(() => pushes.start());
    const results = await Promise.allSettled([
      listing.refresh(),
      bootstrap,
      transfers.initialize(),
      restore,
      shopperCart.restoreCart(),
      history.initialize(),
    ]);
    safety.begin();
    const failed = results.find((result) => result.status === 'rejected');
    if (failed) throw failed.reason;
    replica.schedule(replicaDelay);
  }

  private _startTimers(): void {
    const { clock, auth, live, collections, lifecycle } = this._hub;
    clock.every(collectionsEvery, () => {
      if (this._hub.foreground && auth.hasAccount && !live.hearsAccount) collections.invalidate();
    });
    if (DistributionPolicy.current.directUpdates) {
      clock.every(updatesEvery, () => lifecycle.refreshUpdateChannel());
    }
  }
}
