import type { AppState } from '../../../app-state/app-state.ts';
import type { Pages } from '../../../app-state/pages.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { type Clock, systemClock } from '../../../base/clock.ts';
import { type Deferred, deferred } from '../../../base/deferred.ts';
import { parseInteger } from '../../../base/json.ts';
import type { ViewContext } from '../../../design/view-context.ts';
import type { Product } from '../../../domain/product.ts';
import { productIdUrl } from '../../links/page-paths.ts';
import { PwaRoute } from '../../links/pwa-route.ts';
import type { Offer, SettingKey } from '../peer-frame.ts';
import { type PairingStatus, PublicSession, type StillValid } from '../public-session.ts';

/** What the other application may propose to change: the words for it, and where it is stored. */
export const pairingSettings = {
  audio: { label: 'صدای لمس', preference: 'feedback.audio' },
  haptics: { label: 'لرزش کوتاه', preference: 'feedback.haptics' },
  reduced_motion: { label: 'کاهش حرکت', preference: 'accessibility.reduced_motion' },
} as const satisfies Record<SettingKey, { label: string; preference: string }>;

interface PendingOffer {
  readonly key: SettingKey;
  readonly value: boolean;
  readonly outcome: Deferred<boolean>;
  readonly stillValid: StillValid;
}

const mostProducts = 40;

/** The shopper's side of a pairing: it begins, decides on what the other application offers, and sends products. */
export class PairingState extends ChangeNotifier {
  readonly hub: AppState;
  private readonly _context: ViewContext;
  private readonly _pages: Pages;
  private readonly _clock: Clock;
  private _madeSession: PublicSession | undefined;
  private _shown = false;
  private _key = '';
  private _port = '';
  private _hosting = true;
  private _allowSettings = false;
  private _status: PairingStatus | 'off' = 'off';
  private _message: string | undefined;
  private _offeredProduct: string | undefined;
  private _pendingOffer: PendingOffer | undefined;

  constructor(hub: AppState, context: ViewContext, pages: Pages, clock: Clock = systemClock) {
    super();
    this.hub = hub;
    this._context = context;
    this._pages = pages;
    this._clock = clock;
  }

  /** The page is there. Returns the function that ends that, and the session with it. */
  attach(): () => void {
    const { clientSupport, platform } = this.hub;
    this._shown = true;
    clientSupport.addListener(this._policy);
    platform.device.addListener(this._lifecycle);
    return () => {
      this._shown = false;
      clientSupport.removeListener(this._policy);
      platform.device.removeListener(this._lifecycle);
      this._session.stop();
    };
  }

  get status(): PairingStatus | 'off' {
    return this._status;
  }

  /** A session runs or is being made. */
  get active(): boolean {
    return this._status !== 'closed' && this._status !== 'off';
  }

  /** Both applications have shown that they know the key. */
  get ready(): boolean {
    return this._session.active && this._session.ready;
  }

  /** Where the other application finds this one. */
  get sessionPort(): number | undefined {
    return this._session.port;
  }

  get message(): string | undefined {
    return this._message;
  }

  /** The id of the product that the other application offered last. */
  get offeredProduct(): string | undefined {
    return this._offeredProduct;
  }

  /** The change that waits for the shopper's word. */
  get pendingOffer(): { readonly key: SettingKey; readonly value: boolean } | undefined {
    return this._pendingOffer;
  }

  /** The key as it is typed. */
  get key(): string {
    return this._key;
  }

  set key(key: string) {
    this._key = key;
    this.notifyListeners();
  }

  /** The port as it is typed. */
  get port(): string {
    return this._port;
  }

  set port(port: string) {
    this._port = port;
    this.notifyListeners();
  }

  /** The other application comes to this one. */
  get hosting(): boolean {
    return this._hosting;
  }

  set hosting(hosting: boolean) {
    this._hosting = hosting;
    this.notifyListeners();
  }

  /** The other application may propose settings; for one session only. */
  get allowSettings(): boolean {
    return this._allowSettings;
  }

  set allowSettings(allow: boolean) {
    this._allowSettings = allow;
    this.notifyListeners();
  }

  async start(): Promise<void> {
    if (!this._enabled || this.active) return;
    const key = this._key.trim();
    const port = parseInteger(this._port) ?? 0;
    if (!/^[a-f0-9]{32}$/.test(key) || !(this._hosting || (port >= 1024 && port <= 65_535))) {
      this._tell('کلید ۳۲ رقمی هگز و شمارهٔ درگاه را بررسی کنید.');
      return;
    }
    this._key = '';
    try {
      await this._session.start(key, this._hosting ? undefined : port, this._allowSettings);
    } catch {
      this._tell('اتصال برقرار نشد. درگاه و برنامهٔ مقابل را بررسی کنید.');
    }
  }

  stop(): void {
    this._session.stop();
  }

  /** The shopper's word on the proposed change. */
  reply(accept: boolean): void {
    const offer = this._pendingOffer;
    if (!offer) return;
    this._pendingOffer = undefined;
    offer.outcome.resolve(accept && offer.stillValid());
    this.notifyListeners();
  }

  /** Leaves the session for the page of an offered product. */
  open(productId: string): void {
    if (!this._enabled || !this.ready) return;
    const link = PwaRoute.fromAppLink(productIdUrl(productId).toString())?.link;
    if (!link) return;
    this._session.stop();
    this._pages.open({ kind: 'storeLink', link });
  }

  send(product: Product): void {
    if (!this._enabled || !this._session.sendProduct(String(product.id))) return;
    this._tell('پیوند برای ارسال به برنامهٔ مقابل ثبت شد.');
  }

  private get _session(): PublicSession {
    this._madeSession ??= new PublicSession(this._offer, this._changed, this.hub.platform, this._clock);
    return this._madeSession;
  }

  private get _enabled(): boolean {
    return !this.hub.clientSupport.blocksStore;
  }

  private readonly _offer = async (
    kind: Offer['kind'],
    value: Offer['value'],
    stillValid: StillValid,
  ): Promise<boolean> => {
    const isOpen = () => this._enabled && this._shown && stillValid() && this._context.isCurrent;
    if (!isOpen() || this._pendingOffer) return false;
    if (kind === 'product') {
      this._offeredProduct = String(value);
      this.notifyListeners();
      return true;
    }
    if (!this._allowSettings || typeof value !== 'boolean') return false;
    const outcome = deferred<boolean>();
    this._pendingOffer = { key: kind, value, outcome, stillValid };
    this.notifyListeners();
    if (!(await outcome.promise) || !isOpen() || !this._allowSettings) return false;
    const { preference } = pairingSettings[kind];
    await this.hub.settings.setPreference(preference, value);
    return stillValid() && this.hub.platform.preferences.getBool(preference) === value;
  };

  private readonly _changed = (status: PairingStatus): void => {
    if (status === 'closed') {
      this._pendingOffer?.outcome.resolve(false);
      this._pendingOffer = undefined;
      this._offeredProduct = undefined;
      this._allowSettings = false;
    }
    if (!this._shown) return;
    this._status = status;
    this._tell(undefined);
  };

  private readonly _policy = (): void => {
    if (!this._enabled) this._session.stop();
  };

  private readonly _lifecycle = (): void => {
    if (this.hub.platform.device.state === 'resumed') return;
    this.key = '';
    this._session.stop();
  };

  private _tell(message: string | undefined): void {
    if (!this._shown) return;
    this._message = message;
    this.notifyListeners();
  }
}

/** Products whose public link can be sent, in the order in which the application has met them. */
export function sendableProducts(
  hub: Pick<AppState, 'knownProducts' | 'productRemoved'>,
): readonly Product[] {
  const found: Product[] = [];
  for (const product of hub.knownProducts.values()) {
    if (found.length === mostProducts) break;
    const { id } = product;
    if (product.isPublicCatalogItem && !hub.productRemoved(id) && PublicSession.validId(String(id))) {
      found.push(product);
    }
  }
  return found;
}
