import { buildSettings } from '../../base/build-settings.ts';
import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { Clock } from '../../base/clock.ts';
import { type JsonObject, objectList, objectMap } from '../../base/json.ts';
import { ProductDetails } from '../../data/product-details.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { CatalogChanges } from '../catalog/catalog-changes.ts';
import type { CatalogMarks } from '../catalog/catalog-marks.ts';
import type { ProductMemory } from '../catalog/product-memory.ts';
import type { Collections } from '../collections/collections.ts';
import type { LiveConnections } from '../events/live-connections.ts';
import type { PushServices } from '../events/push-services.ts';
import type { Healing } from '../events/recovery.ts';
import type { StoryFeed } from '../events/story-feed.ts';
import type { WatchedPage } from '../product-pages/watched-page.ts';
import type { Bootstrap } from './bootstrap.ts';
import type { DeviceReport } from './device-report.ts';

interface Surroundings {
  readonly repository: Pick<StoreRepository, 'bootstrap' | 'categories'>;
  readonly auth: AuthController;
  readonly clock: Clock;
  readonly details: Pick<ProductDetails, 'invalidate'>;
  readonly bootstrap: Bootstrap;
  readonly marks: CatalogMarks;
  readonly changes: Pick<CatalogChanges, 'suspectAll'>;
  readonly memory: ProductMemory;
  readonly watchedPage: Pick<WatchedPage, 'familyId' | 'refresh'>;
  readonly stories: Pick<StoryFeed, 'syncPush'>;
  readonly pushes: Pick<PushServices, 'synchronize'>;
  readonly report: Pick<DeviceReport, 'send'>;
  readonly live: Pick<LiveConnections, 'connect'>;
  readonly collections: Pick<Collections, 'invalidate'>;
  readonly notify: () => void;
}

const goodFor = 900_000;

/** Fetches the bootstrap, and reconfigures everything that depends on it. */
export class BootstrapLoad extends ChangeNotifier implements Healing {
  /** The shop has not been heard since the start. */
  isCutOff = false;
  private readonly _hub: Surroundings;
  private _begunAt = Number.NEGATIVE_INFINITY;
  private _running: Promise<void> | undefined;

  constructor(hub: Surroundings) {
    super();
    this._hub = hub;
  }

  /** The last reading began more than a quarter of an hour ago. */
  get isDue(): boolean {
    return Math.abs(this._hub.clock.now() - this._begunAt) >= goodFor;
  }

  /** Waits for the first bootstrap, or until it is clear that the shop is out of reach. */
  async ensureLoaded(): Promise<void> {
    if (!this._hub.bootstrap.known) await (this._running ?? this.run());
  }

  /** Who has missed the shop at the start has shown what may be old by now. */
  async heal(): Promise<void> {
    await this.run();
    if (!this.isCutOff) this._hub.changes.suspectAll();
  }

  /**
   * Never fails: without an answer the last description stays in force. The shopper's collections are read along,
   * without `collections` only when the shop has begun to keep them.
   */
  async run(options: { collections?: boolean } = {}): Promise<void> {
    const running = this._run(options);
    this._running = running;
    await running;
    if (this._running === running) this._running = undefined;
  }

  private async _run(options: { collections?: boolean }): Promise<void> {
    this._begunAt = this._hub.clock.now();
    this.isCutOff = false;
    try {
      await this._load(options);
    } catch {
      this.isCutOff = !this._hub.bootstrap.heardInThisRun;
      this.notifyListeners();
      if (this._hub.bootstrap.categories.length > 0) return;
      await this._findCategories();
      this._hub.notify();
    }
  }

  /** Puts a description in force, in which the sign-in finds the roads that are open. */
  take(document: JsonObject, read: number): void {
    const { auth, bootstrap, stories } = this._hub;
    if (bootstrap.take(document, read)) stories.syncPush(document);
    auth.configureNativeMessaging(bootstrap.document);
    this._configureSignIn();
  }

  private async _load({ collections: withCollections = true }): Promise<void> {
    const { repository, bootstrap, marks, pushes, report, live, collections, notify } = this._hub;
    const moment = marks.now();
    const read = bootstrap.beginRead();
    const hadModels = bootstrap.capability('product_models');
    const kept = this._keptCollections;
    this.take(await repository.bootstrap(), read);
    pushes.synchronize();
    notify();
    if (!hadModels && bootstrap.capability('product_models')) this._readModels();
    this._hub.memory.remember(bootstrap.featured, { asked: moment.generation });
    void report.send();
    if (objectList(bootstrap.document.categories).length === 0) await this._findCategories();
    live.connect();
    if (withCollections || this._keptCollections !== kept) collections.invalidate();
    notify();
  }

  private get _keptCollections(): string {
    const { bootstrap } = this._hub;
    return String(
      (['cloud_cart', 'cloud_favorites', 'recently_viewed'] as const).map((name) =>
        bootstrap.capability(name),
      ),
    );
  }

  /** The shop has learned to give models by the page: an open product page wants them. */
  private _readModels(): void {
    const { watchedPage, details } = this._hub;
    const { familyId } = watchedPage;
    if (familyId === undefined) return;
    details.invalidate([ProductDetails.modelsKey(familyId)]);
    void watchedPage.refresh();
  }

  /** Tells the sign-in which roads are open. */
  private _configureSignIn(): void {
    const { auth, bootstrap } = this._hub;
    const { google_server_client_id: id } = objectMap(bootstrap.document.auth);
    const isUsable =
      bootstrap.capability('google_auth') &&
      auth.privateContextAllowed &&
      typeof id === 'string' &&
      id.endsWith(buildSettings.googleClientIdSuffix);
    const googleServerClientId = isUsable ? id : undefined;
    const androidSmsRetriever = !auth.isMiniApp && bootstrap.capability('android_sms_retriever');
    const isSame =
      auth.googleServerClientId === googleServerClientId && auth.androidSmsRetriever === androidSmsRetriever;
    if (isSame) return;
    auth.googleServerClientId = googleServerClientId;
    auth.androidSmsRetriever = androidSmsRetriever;
    auth.notifyListeners();
  }

  /** For a shop that does not list its categories when it describes itself. Never fails: the known ones stay. */
  private async _findCategories(): Promise<void> {
    const { bootstrap, repository } = this._hub;
    bootstrap.categories = await repository.categories().catch(() => bootstrap.categories);
  }
}
