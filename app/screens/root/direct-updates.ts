import type { AppState } from '../../app-state/app-state.ts';
import type { Pages } from '../../app-state/pages.ts';
import type { ViewContext } from '../../design/view-context.ts';
import type { BackgroundUpdateController } from '../../features/updates/background-update-controller.ts';
import type { BackgroundUpdateStatus } from '../../features/updates/background-update-status.ts';
import type { Gates } from './gates.ts';

interface Surroundings {
  readonly hub: Pick<AppState, 'clientSupport' | 'directUpdateConfiguration'>;
  readonly gates: Gates;
  readonly pages: Pages;
  /** None while the root screen is not there. */
  readonly context: ViewContext | undefined;
}

/** What the bar above the application says of a newer version. */
export interface UpdateBanner {
  readonly text: string;
  readonly isUrgent: boolean;
  /** The package is there: the button installs it. */
  readonly isReady: boolean;
}

const week = 7 * 86_400_000;

export function updateBanner(status: BackgroundUpdateStatus, now: number): UpdateBanner | undefined {
  const { enabled, verifiedReady: isReady, latest, installedVersionCode, outdatedSince } = status;
  const isNewer = latest !== undefined && installedVersionCode < latest.versionCode;
  if (!enabled || !(isReady || (isNewer && outdatedSince !== undefined))) return undefined;
  const isUrgent = outdatedSince !== undefined && now - outdatedSince > week;
  const text = isReady
    ? 'به‌روزرسانی آمادهٔ نصب است.'
    : isUrgent
      ? 'نسخهٔ برنامهٔ شما قدیمی است.'
      : 'نسخهٔ تازهٔ برنامه در دسترس است.';
  return { text, isUrgent, isReady };
}

/** Configures the phone's update service as the shop says, and opens the page of updates. */
export class DirectUpdates {
  readonly service: Readonly<BackgroundUpdateController>;
  private readonly _root: Surroundings;
  /** Orders to the service, one after another, the visit that began with the application first. */
  private _orders = Promise.resolve();
  private _configured: string | undefined;
  private _isTakingRequest = false;

  constructor(root: Surroundings, service: Readonly<BackgroundUpdateController>) {
    this._root = root;
    this.service = service;
  }

  start(): void {
    this._orders = this.service.beginVisit().catch(() => undefined); // the next order is taken all the same
    this.configure();
  }

  /** Tells the service where releases are announced, whenever the shop names another place. */
  readonly configure = (): void => {
    const { manifest } = this._root.hub.directUpdateConfiguration;
    const place = manifest ?? 'none';
    if (place === this._configured) return;
    this._configured = place;
    this._orders = this._orders
      .then(async () => {
        if (!this._root.context) return;
        await this.service.configure(manifest, { enabled: manifest !== undefined });
        if (this.service.errorCode !== undefined) throw new Error(this.service.errorCode);
      })
      .catch(() => {
        // The next notice of the hub tries again.
        if (this._configured === place) this._configured = undefined;
      });
  };

  /** The shopper has tapped the notification of an update. That counts once, also when the page lies open already. */
  async openIfRequested(): Promise<void> {
    if (this._isTakingRequest || !this.service.status.openRequested || !this._mayOpen) return;
    this._isTakingRequest = true;
    const isTapped = await this.service.consumeOpenRequest();
    this._isTakingRequest = false;
    if (isTapped) await this.open();
  }

  async open({ requestDownloadSha }: { requestDownloadSha?: string } = {}): Promise<void> {
    const { gates, pages } = this._root;
    const { service } = this;
    if (gates.isUpdateOpen || !this._mayOpen) return;
    gates.isUpdateOpen = true;
    try {
      // Whoever comes for a package that is ready is led to its installation: a new visit demands it.
      if (service.status.verifiedReady && !service.mandatoryUpdate) await service.beginVisit();
      if (!this._mayOpen || service.mandatoryUpdate) return;
      const { manifest: manifestUri } = this._root.hub.directUpdateConfiguration;
      const selectedSha = requestDownloadSha;
      await pages.open({ kind: 'update', manifestUri, controller: service, selectedSha }).result;
    } finally {
      gates.isUpdateOpen = false;
    }
  }

  private get _mayOpen(): boolean {
    return this._root.context !== undefined && !this._root.hub.clientSupport.blocksStore;
  }
}
