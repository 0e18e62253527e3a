/*
 * Lets an outside program steer the application with a few commands, while the phone decides when
 * that is possible. The handler set up by `listen` opens and closes the server, which is given
 * `command` for what comes in and `revoked` for the end of a session. Commands are taken only
 * between these two points. Work that waits for the shop compares a count of ended sessions before
 * and after, so it can't act for a session that is over. A command that succeeds answers with a
 * report read after its work.
 */
import type { AppState } from '../../app-state/app-state.ts';
import type { Pages } from '../../app-state/pages.ts';
import { showTab } from '../../app-state/show-tab.ts';
import { StoreTab } from '../../app-state/store-tab.ts';
import { FormatError, StateError } from '../../base/errors.ts';
import { isJsonObject, type JsonObject, type JsonValue, textForm } from '../../base/json.ts';
import { type ThemeMode, themeModes, type ZvAppearance } from '../../design/theme/appearance.ts';
import { CatalogQuery } from '../../domain/catalog-query.ts';
import { AutomationServer } from '../../features/automation/automation-server.ts';
import { type Channels, NoHandlerError, type Platform } from '../../platform/platform.ts';
import type { PageStackController } from '../../toolkit/pages/page-stack.ts';
import type { Gates } from './gates.ts';

interface Surroundings {
  readonly hub: AppState;
  readonly navigator: PageStackController;
  readonly pages: Pages;
  readonly gates: Pick<Gates, 'notifyListeners'>;
  readonly appearance: ZvAppearance;
  readonly platform: Pick<Platform, 'loopback'>;
}

const channel = 'zelvora/automation';
/**
 * The order matters: an index in this list is used as a `StoreTab`, and the report turns `hub.tab`
 * back into a name the same way. 'cart' is at index 3, so it leads to tab 3 and tab 3 is reported
 * as 'cart'. Another order would show one tab and name another.
 */
const tabNames: readonly string[] = ['home', 'explore', 'favorites', 'cart', 'account'];
/**
 * Counted in UTF-16 units on the query as it arrives, spaces at its ends included.
 */
const longestSearch = 96;

/** A program beside the application drives it, as long as the phone allows. What it has changed for show ends with that. */
export class AutomationSession {
  private readonly _root: Surroundings;
  private readonly _server: AutomationServer;
  private _active = false;
  private _navigated = false;
  /** Rises with every end, so that what is still waited for then fails. */
  private _session = 0;
  /**
   * Set by the function that `listen` returns, and taken back by the next `listen`. While it is
   * set, commands are refused even if the server still passes them on.
   */
  private _closed = false;

  /**
   * Another class can be handed in for the server. The callbacks are arrow functions, so `this`
   * remains the session when the server calls them.
   */
  constructor(root: Surroundings, Server: typeof AutomationServer = AutomationServer) {
    this._root = root;
    this._server = new Server(
      (method, params) => this.command(method, params),
      () => this.revoked(),
      root.platform.loopback,
    );
  }

  get active(): boolean {
    return this._active;
  }

  /** A command has led to one of the store's tabs, which shows the store to new shoppers too. */
  get navigated(): boolean {
    return this._navigated;
  }

  /** Answers the phone, which opens and ends sessions. Returns the function that stops it. */
  listen(channels: Pick<Channels, 'handle'>): () => void {
    this._closed = false;
    const stop = channels.handle(channel, async (method, argument) => {
      if (method === 'disable') {
        await this.disable();
        return null;
      }
      if (method !== 'enable') throw new NoHandlerError(channel, method);
      // An argument that is no object counts as a missing token and is refused in the same way.
      const token = isJsonObject(argument) ? argument.token : undefined;
      if (typeof token !== 'string') throw new FormatError('Invalid session');
      const port = await this._server.enable(token);
      // The application may have closed while the server was opening. The door is shut again
      // before the call fails, or it would stay open with nobody listening to the phone.
      if (this._closed) {
        await this.disable();
        throw new StateError('App closed');
      }
      // Set only once the server has a port: if opening fails, the error leaves the session
      // inactive.
      this._active = true;
      this._root.gates.notifyListeners();
      return port;
    });
    return () => {
      this._closed = true;
      stop();
    };
  }

  /**
   * Changes no flag here. That happens in `revoked`, so an end ordered by the phone and one
   * reported by the server take the same path.
   */
  disable(): Promise<void> {
    return this._server.disable();
  }

  /** Carries out one command and tells how the application stands after it. */
  async command(method: string, params: JsonObject): Promise<JsonObject> {
    if (!this._active || this._closed) throw new StateError('Session inactive');
    switch (method) {
      case 'getState':
        break;
      case 'navigate': {
        // An unknown name gives -1 and is refused before anything on screen changes.
        const tab = tabNames.indexOf(textForm(params.screen));
        if (tab < 0) throw new FormatError('Unsupported screen');
        this._showTab(tab as StoreTab);
        break;
      }
      case 'search':
        await this._search(params.query);
        break;
      case 'openProduct':
        await this._openProduct(params.sku);
        break;
      case 'themePreview': {
        // Finds the mode in the known list instead of casting the parameter: 'blue' gives
        // undefined, and no unknown mode gets as far as the appearance.
        const mode = themeModes.find((known) => known === params.mode);
        if (!mode) throw new FormatError('Unsupported theme');
        this._preview(mode);
        break;
      }
      default:
        throw new FormatError('Unsupported command');
    }
    return this._report();
  }

  /** A session has ended, whoever ended it. */
  revoked(): void {
    // Counts before the early return, so even an end that finds nothing to reset makes earlier
    // waits fail.
    this._session++;
    if (!this._active && !this._navigated) return;
    this._active = false;
    this._navigated = false;
    this._preview('system');
    // Comes after the flags and the theme are back, so that listeners read the final state.
    this._root.gates.notifyListeners();
  }

  private async _search(query: JsonValue | undefined): Promise<void> {
    if (typeof query !== 'string' || query.length > longestSearch || query.trim() === '') {
      throw new FormatError('Invalid search');
    }
    // Taken before the first wait. Taken after it, the watch would belong to whichever session is
    // open by then.
    const goesOn = this._watch();
    this._showTab(StoreTab.products);
    await this._root.hub.refresh(new CatalogQuery({ search: query.trim() }));
    // The tab has changed already by now; only the answer is withheld from a session that has
    // ended.
    if (!goesOn()) throw new StateError('Session ended');
  }

  private async _openProduct(sku: JsonValue | undefined): Promise<void> {
    // One to 64 ASCII letters, digits, dots, underscores or hyphens. 'a b' fails because of its
    // space, and an empty code fails too.
    if (typeof sku !== 'string' || !/^[A-Za-z0-9._-]{1,64}$/.test(sku)) {
      throw new FormatError('Invalid product code');
    }
    const { hub, pages } = this._root;
    const goesOn = this._watch();
    const page = await hub.repository.products(new CatalogQuery({ search: sku }), 1);
    // The answer may hold products with similar codes. For 'A-1' a product 'A-10' is dropped,
    // while a second 'A-1' lands in `others` and the command is refused rather than choosing one.
    const [found, ...others] = page.products.filter((product) => product.sku === sku);
    if (!found || others.length > 0) throw new StateError('Exact product unavailable');
    const product = await hub.loadProduct(found.id);
    // The product was loaded by its id, so its code is compared once more: it may have changed
    // between the two requests.
    if (!goesOn() || product.sku !== sku) throw new StateError('Session or product changed');
    const place = hub.products.findIndex(({ id }) => id === product.id);
    // A product in the hub's list opens among its neighbours, with the loaded version put into a
    // copy, as `with` leaves the hub's array alone. Otherwise the place is -1, the page gets this
    // one product, and `Math.max` turns the index into 0.
    pages.open({
      kind: 'product',
      products: place < 0 ? [product] : hub.products.with(place, product),
      initialIndex: Math.max(0, place),
    });
  }

  /** Tells later whether this very session is still open. */
  private _watch(): () => boolean {
    // Keeps the number as it is now. If session 0 ends and another opens during a wait, `_active`
    // is true again but the count is 1, so the old work still stops.
    const session = this._session;
    return () => this._session === session && this._active && !this._closed;
  }

  private _showTab(tab: StoreTab): void {
    const { gates, navigator, hub } = this._root;
    // Set ahead of the notice, because a listener that reads `navigated` at once must find it
    // true.
    this._navigated = true;
    gates.notifyListeners();
    showTab(hub, navigator, tab);
  }

  private _preview(mode: ThemeMode): void {
    this._root.appearance.preview = mode;
  }

  private _report(): JsonObject {
    const { hub, navigator, appearance } = this._root;
    const { reauthenticationFailure: failure } = hub.auth;
    // Until the shopper has been welcomed or a command has led to a tab, the screen is 'welcome',
    // whatever tab the hub holds. A tab without a name here is reported as 'home'. The key for a
    // failed reauthentication is absent when there is none, since spreading undefined adds
    // nothing.
    return {
      screen: this._navigated || hub.settings.welcomed ? (tabNames[hub.tab] ?? 'home') : 'welcome',
      themePreview: appearance.preview,
      detailOpen: navigator.canPop,
      catalogItemsLoaded: hub.products.length,
      offline: hub.offline,
      loading: hub.loading,
      ...(failure && { reauthenticationFailure: { ...failure } }),
    };
  }
}
