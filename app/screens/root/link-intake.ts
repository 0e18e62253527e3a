/*
 * Turns links from the phone into a tab, a refreshed list or a page. Both the starting link and
 * later ones pass through `_take`, which lets the landing presence look at them first, and then
 * through `open`, which parks, hands back, drops or shows them. While the store is blocked, one
 * known link is kept, and `openParked` must be called once the block is gone. Nothing is taken
 * before `start` or after `stop`.
 */
import type { AppState } from '../../app-state/app-state.ts';
import type { Pages } from '../../app-state/pages.ts';
import { StoreTab } from '../../app-state/store-tab.ts';
import { buildSettings } from '../../base/build-settings.ts';
import type { ValueNotifier } from '../../base/change-notifier.ts';
import type { Clock } from '../../base/clock.ts';
import { shopAddress } from '../../data/shop-address.ts';
import { CatalogQuery } from '../../domain/catalog-query.ts';
import { StoreLink } from '../../domain/store-link.ts';
import { PwaRoute } from '../../features/links/pwa-route.ts';
import type { LandingShopPresence } from '../../features/website-hand-off/landing-shop-presence.ts';
import { askPhone } from '../../platform/ask-phone.ts';
import type { Channels, HostValue } from '../../platform/platform.ts';
import type { PageStackController } from '../../toolkit/pages/page-stack.ts';
import type { Gates } from './gates.ts';

interface Surroundings {
  readonly hub: AppState;
  readonly channels: Channels;
  readonly clock: Clock;
  readonly navigator: PageStackController;
  readonly pages: Pages;
  readonly gates: Pick<Gates, 'revealStore'>;
  readonly landing: LandingShopPresence;
  readonly catalogDialog: ValueNotifier<string | undefined>;
}

/**
 * These three are compared with the whole link, so one more parameter makes a link an ordinary one
 * of its kind.
 */
const shopPage = shopAddress('/shop/');
const searchLink = `https://${buildSettings.webAppHost}/catalog/#focus-search`;
const ratesLink = `https://${buildSettings.webAppHost}/#store-rates`;
/** A phone may deliver one tap twice. */
const repeatMs = 3000;

/** Opens the deep links that the phone delivers, the one that started the application first. */
export class LinkIntake {
  private readonly _root: Surroundings;
  /**
   * The link that was last shown and when; parked, unknown and repeated links leave it alone.
   */
  private _last: { readonly link: string; readonly at: number } | undefined;
  /** Waits until the store may be opened again. */
  private _parked: string | undefined;
  /**
   * Also the sign that the intake is running: `_take` ignores everything while it is undefined.
   */
  private _stopListening: (() => void) | undefined;

  constructor(root: Surroundings) {
    this._root = root;
  }

  /** A link waits for the store to open. */
  get isParked(): boolean {
    return this._parked !== undefined;
  }

  async start(): Promise<void> {
    const { channels } = this._root;
    // Listening begins before the question about the first link, so a tap that comes while the
    // phone is still answering is not lost.
    this._stopListening = channels.listen('zelvora/links', (link) => void this._take(link));
    await this._take(await askPhone(channels, 'zelvora/platform', 'initialLink'));
  }

  stop(): void {
    this._stopListening?.();
    this._stopListening = undefined;
  }

  async openParked(): Promise<void> {
    const link = this._parked;
    // Emptied before opening, because `open` parks the link again if the store is still blocked.
    this._parked = undefined;
    if (link !== undefined) await this.open(link);
  }

  async open(link: string): Promise<void> {
    const { hub, landing, gates, navigator } = this._root;
    // Comes before all other checks, so even a link that is then parked or handed back ends a
    // pending visit.
    if (link !== shopPage) landing.discard();
    const route = PwaRoute.fromAppLink(link);
    // What the web application's routes recognise wins; the general parser is asked only when they
    // give no link.
    const target = route?.link ?? StoreLink.parse(link);
    // A newer known link overwrites the parked one. An unknown one is dropped here, not handed
    // back, so the phone does not switch to another application while the store is blocked.
    if (hub.clientSupport.blocksStore) {
      if (target) this._parked = link;
      return;
    }
    if (!target) {
      await this._handBack(link);
      return;
    }
    // A pending visit lets even a repeated link through, so that the list is brought to the front
    // again.
    if (this._isRepeated(link) && !landing.pending) return;
    this._last = { link, at: this._root.clock.monotonic() };
    gates.revealStore();
    // Pages from an earlier link are closed first; otherwise each link would add to the stack.
    navigator.popToFirst();
    this._show(link, target, route?.catalogQuery);
  }

  private async _take(value: HostValue | undefined): Promise<void> {
    // What arrives after the end belongs to nobody.
    if (!this._stopListening || typeof value !== 'string') return;
    const link = this._root.landing.captureAndroidView(value);
    if (link !== undefined) await this.open(link);
  }

  private _isRepeated(link: string): boolean {
    return this._last?.link === link && this._root.clock.monotonic() - this._last.at < repeatMs;
  }

  private _show(link: string, target: StoreLink, query: CatalogQuery | undefined): void {
    const { hub, pages, catalogDialog } = this._root;
    switch (target.kind) {
      case 'home':
        hub.selectTab(StoreTab.home);
        if (link === ratesLink) pages.open({ kind: 'rates' });
        break;
      case 'shop':
        hub.selectTab(StoreTab.products);
        if (link === searchLink) catalogDialog.value = 'focus-search';
        // A query from the web application's route carries the order as well; without one, only
        // the search words of the link are used.
        void hub.refresh(query ?? new CatalogQuery({ search: target.query }));
        break;
      case 'favorites':
        hub.selectTab(StoreTab.favorites);
        break;
      case 'cart':
        hub.selectTab(StoreTab.cart);
        break;
      case 'account':
        hub.selectTab(StoreTab.account);
        break;
      // Kinds without a tab of their own, such as a product, get a page over the tab that is
      // already selected.
      default:
        pages.open({ kind: 'storeLink', link: target });
    }
  }

  /** The phone may know another application for it. */
  private async _handBack(url: string): Promise<void> {
    // The answer is not looked at: if the phone refuses, nothing more happens.
    await askPhone(this._root.channels, 'zelvora/platform', 'openUnsupportedLink', { url });
  }
}
