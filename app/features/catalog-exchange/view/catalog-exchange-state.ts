/*
 * Runs one sending at a time and keeps its progress as a busy flag and a message, telling
 * listeners of changes. Both kinds of sending pass through _send, which checks that one may start,
 * clears the old message and turns a failure into a fixed text. The catalog's path looks for a
 * stored catalog, offers to fetch a missing one, writes it to bytes and hands them on. The page
 * may be covered or the application paused during any wait there, so eligibility is asked again
 * after each; a sending given up ends without a message.
 */
import type { AppState } from '../../../app-state/app-state.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import type { PortableCatalog } from '../../../domain/portable-catalog.ts';
import type { Platform } from '../../../platform/platform.ts';
import { type CatalogExchangeRights, mayExchangeCatalog } from '../may-exchange-catalog.ts';
import { sharePublicCatalog } from '../share-public-catalog.ts';

export interface CatalogExchangeSurroundings {
  readonly hub: CatalogExchangeRights & {
    readonly repository: Pick<AppState['repository'], 'portableCatalog' | 'syncCatalogReplica'>;
    readonly platform: Pick<Platform, 'channels' | 'device' | 'files'>;
  };
  /** The tile is there, and nothing lies over its page. */
  readonly context: { readonly isCurrent: boolean; readonly mounted: boolean };
  /** Asks whether the catalog may be fetched from the shop first. */
  readonly askToFetch: () => Promise<boolean>;
  readonly write: (catalog: PortableCatalog) => Promise<Uint8Array>;
}

/** Hands the offline catalog or the application's own package to another device, one at a time. */
export class CatalogExchangeState extends ChangeNotifier {
  private readonly _around: CatalogExchangeSurroundings;
  private _busy = false;
  private _message: string | undefined;

  constructor(around: CatalogExchangeSurroundings) {
    super();
    this._around = around;
  }

  get busy(): boolean {
    return this._busy;
  }

  /** How the last sending ended, or what is going on. */
  get message(): string | undefined {
    return this._message;
  }

  sendApplication(): Promise<void> {
    return this._send(() => this._shareApplication());
  }

  sendCatalog(): Promise<void> {
    return this._send(() => this._shareCatalog());
  }

  /**
   * An arrow field, so that it can be passed on as a plain function and still find the
   * surroundings.
   */
  private readonly _eligible = (): boolean => {
    const { hub, context } = this._around;
    return context.isCurrent && mayExchangeCatalog(hub) && hub.platform.device.state === 'resumed';
  };

  private async _send(share: () => Promise<string | undefined>): Promise<void> {
    // A refused call resolves quietly and keeps the old message. No await lies between this test
    // and setting the flag, so two calls in a row cannot both pass.
    if (this._busy || !this._eligible()) return;
    this._busy = true;
    this._tell(undefined);
    let outcome: string | undefined;
    try {
      outcome = await share();
    } catch {
      // Whatever failed, the shopper can only try again.
      outcome = 'آماده‌سازی فایل امکان‌پذیر نبود. دوباره تلاش کنید.';
    }
    // Lowered before the telling, since the flag alone notifies nobody: listeners see the end and
    // its message together.
    this._busy = false;
    this._tell(outcome);
  }

  private async _shareApplication(): Promise<string | undefined> {
    const { channels } = this._around.hub.platform;
    const isShared = await channels.invoke('zelvora/catalog_exchange', 'shareApp');
    return isShared === true ? undefined : 'ارسال فایل نصب فقط در نسخهٔ مستقیم و تأییدشده امکان دارد.';
  }

  private async _shareCatalog(): Promise<string | undefined> {
    const { hub, askToFetch, write } = this._around;
    const { repository, platform } = hub;
    let catalog = await repository.portableCatalog();
    if (!catalog && this._eligible()) {
      if (!(await askToFetch()) || !this._eligible()) return undefined;
      this._tell('در حال دریافت فهرست کالاها…');
      // The answer is not looked at; whether a catalog has come is decided by reading the
      // repository again.
      await repository.syncCatalogReplica();
      if (!this._eligible()) return undefined;
      catalog = await repository.portableCatalog();
    }
    // Stands before the test for a missing catalog, so a shopper who has left is told nothing.
    if (!this._eligible()) return undefined;
    if (!catalog) return 'فهرست کامل در دسترس نیست. پس از اتصال دوباره تلاش کنید.';
    const bytes = await write(catalog);
    if (!this._eligible()) return undefined;
    this._tell(undefined);
    // The function is handed over, not its present result, so that it can be asked again at a
    // later moment.
    const isShared = await sharePublicCatalog(platform, bytes, this._eligible);
    return isShared ? 'فایل به برنامهٔ انتخاب‌شده تحویل داده شد.' : undefined;
  }

  private _tell(message: string | undefined): void {
    this._message = message;
    this.notifyListeners();
  }
}
