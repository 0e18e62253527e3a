import { type HostCalls, hostCallNames, type PageStart, pageCallNames } from '../app/platform/contract.ts';
import { Port } from '../app/platform/port.ts';
import type { Wire } from '../app/platform/wire.ts';
import { usualAir } from './bluetooth-air.ts';
import type { GoogleIssuer } from './channels/google-accounts.ts';
import { distributionContext } from './channels/platform.ts';
import { DataFolder } from './data-folder.ts';
import { DatabasesService } from './databases-service.ts';
import { createFilesService } from './files-service.ts';
import { HomeWidgets } from './home-widgets.ts';
import { HostChannels, type Page } from './host-channels.ts';
import { HostDevice } from './host-device.ts';
import { HttpService } from './http-service.ts';
import type { LongBodies } from './long-bodies.ts';
import { LoopbackService } from './loopback-service.ts';
import { type NameTable, Network } from './network.ts';
import { PhoneNotifications } from './phone-notifications.ts';
import { PhoneUpdates } from './phone-updates.ts';
import { SocketsService } from './sockets-service.ts';
import { standIns } from './stand-ins.ts';
import { Stores } from './stores.ts';
import type { WebFrames } from './web-frames.ts';
import { WebViewsService } from './web-views-service.ts';

export interface HostOptions {
  /** Where everything is kept. */
  readonly folder: string;
  readonly names?: NameTable;
  /** Whether names beyond the table may be reached. */
  readonly outside?: boolean;
}

export interface PhoneSettings {
  /** The link that the application is opened with; it is given once. */
  initialLink: string | null;
  /** The market that the application was installed from. */
  installerMarket: 'myket' | 'bazaar' | null;
  /** The markets that are installed. */
  markets: readonly string[];
  /** What each market says when it is asked for an update; "silence" keeps the application waiting. */
  readonly marketAnswers: Partial<
    Record<'myket' | 'bazaar', 'current' | 'available' | 'downloaded' | 'unavailable' | 'silence'>
  >;
  /** What the scanner will see, one code, picture or reason to see nothing for each time it is opened. */
  readonly codesInSight: (string | Uint8Array)[];
  /** Files of this machine that the shopper will choose, one for each question; then a window asks. */
  readonly filesAtHand: string[];
  /** Whether pictures may be saved. */
  picturesAllowed: boolean;
  /** Whether the offline catalog may be renewed now. */
  mayRefreshCatalog: boolean;
  /** What keeps the badge of the application's icon from being tried. */
  badgeObstacle: 'permission' | 'blocked' | 'busy' | null;
  /** Whose Google accounts the phone has. */
  googleAccounts: GoogleIssuer | undefined;
  /** What the shopper will choose among them, one choice for each question; then a window asks. */
  readonly googleChoices: string[];
  /** Whether the radio works, or what keeps it from doing so. */
  bluetooth: 'on' | 'denied' | 'location' | 'disabled' | 'unsupported';
  /** The folder in which the phones that are near each other meet. */
  air: string;
  /** Other applications on the phone that may be told which products are looked at. */
  readonly receivers: string[];
  /** Where the phone is; nothing when it can't find out, or the reason why it doesn't tell. */
  position:
    | { readonly lat: number; readonly lon: number; readonly accuracy?: number }
    | 'permission_denied'
    | 'location_disabled'
    | null;
}

/** The native side of the application: its services, lent to every page that connects. */
export class Host {
  readonly folder: DataFolder;
  readonly network: Network;
  readonly channels = new HostChannels();
  readonly device = new HostDevice();
  /** What the stand-in phone has and allows; may be changed at any time. */
  readonly phone: PhoneSettings = {
    initialLink: null,
    installerMarket: null,
    markets: [],
    marketAnswers: {},
    codesInSight: [],
    filesAtHand: [],
    picturesAllowed: true,
    mayRefreshCatalog: true,
    badgeObstacle: null,
    googleAccounts: undefined,
    googleChoices: [],
    bluetooth: 'on',
    air: usualAir,
    receivers: ['org.example.receiver'],
    position: { lat: 35.70125, lon: 51.40138, accuracy: 12.6 },
  };
  readonly stores: Stores;
  readonly notifications: PhoneNotifications;
  readonly updates: PhoneUpdates;
  readonly widgets = new HomeWidgets();
  private readonly _pages = new Set<Page>();
  private readonly _workers = new Set<Port<unknown>>();
  private _closing: Promise<void> | undefined;

  constructor(options: HostOptions) {
    this.folder = new DataFolder(options.folder);
    this.network = new Network(options.names ?? {}, options.outside ?? true);
    this.stores = new Stores(this.folder);
    this.notifications = new PhoneNotifications(
      this.folder.path,
      this.channels,
      () => this.device.report.state === 'resumed',
    );
    this.updates = new PhoneUpdates(this.folder, this.network, this.channels);
    this.updates.onInstaller = (isOpen) => void this.device.change({ state: isOpen ? 'paused' : 'resumed' });
    for (const standIn of standIns) standIn(this);
  }

  /** What a page must know before its first call; texts beyond `longestText` it reads when it needs them. */
  pageStart(longestText = Number.MAX_SAFE_INTEGER): PageStart {
    const { support, cache, temporary } = this.folder;
    return {
      awaitedNotice: this.notifications.openedEvent,
      directories: { support, cache, temporary },
      preferences: this.stores.storedPreferences(longestText),
      device: this.device.report,
      answers: { 'zelvora/platform getDistributionContext': distributionContext(this.phone.installerMarket) },
    };
  }

  /**
   * Serves the page at the other end until the connection closes. A browser window has side doors: one for long
   * bodies, one for the pages of others.
   */
  connect(wire: Wire, { longBodies, frames }: { longBodies?: LongBodies; frames?: WebFrames } = {}): Page {
    const page: Page = new Port(wire, pageCallNames);
    const http = new HttpService(this.network, this.folder, page.remote.http, longBodies);
    const sockets = new SocketsService(this.network);
    const loopback = new LoopbackService(page.remote.loopback, sockets);
    const databases = new DatabasesService(this.folder);
    const webViews = new WebViewsService(this.network, page.remote.webViews, frames);
    const calls: HostCalls = {
      channels: this.channels.open(page),
      http: http.calls,
      sockets: sockets.calls,
      loopback: loopback.calls,
      files: createFilesService(this.folder),
      preferences: this.stores.preferencesService(),
      secureStore: this.stores.secureStoreService(),
      databases: databases.calls,
      device: this.device.open(page),
      webViews: webViews.calls,
    };
    this._pages.add(page);
    void page.closed.then(() => {
      this._pages.delete(page);
      for (const service of [http, sockets, loopback, databases, webViews]) service.close();
    });
    page.serve(calls, hostCallNames);
    return page;
  }

  /** Lends the files to a worker of the shopper's page. */
  connectWorker(wire: Wire): void {
    const port = new Port(wire, {});
    port.serve({ files: createFilesService(this.folder) }, { files: hostCallNames.files });
    this._workers.add(port);
    void port.closed.then(() => this._workers.delete(port));
  }

  /** What a page that has gone had begun writes nothing more. */
  dismissWorkers(): void {
    for (const worker of this._workers) worker.close();
  }

  /** May be called again, also while the first call runs. */
  close(): Promise<void> {
    this._closing ??= this._close();
    return this._closing;
  }

  private async _close(): Promise<void> {
    this.dismissWorkers();
    const pages = [...this._pages];
    for (const page of pages) page.close();
    await Promise.all(pages.map((page) => page.closed));
    this.updates.close();
    this.network.close();
    this.stores.close();
  }
}
