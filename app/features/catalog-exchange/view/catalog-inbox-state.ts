/*
 * Fetches a waiting file from the phone, reads it, asks the shopper and shows it if wanted, one
 * file at a time. The triggers, such as a call from the phone, a resume or being enabled, all meet
 * in _schedule, which notes that a file may wait and books one look after a frame. If the
 * conditions do not hold by then, the note stays for a later trigger. _pending, _scheduled and
 * _taking together keep takes from overlapping and calls from getting lost.
 */
import type { Listenable } from '../../../base/change-notifier.ts';
import type { PortableCatalog } from '../../../domain/portable-catalog.ts';
import { askPhone } from '../../../platform/ask-phone.ts';
import { onResume } from '../../../platform/follow-state.ts';
import type { Platform } from '../../../platform/platform.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { type CatalogExchangeRights, mayExchangeCatalog } from '../may-exchange-catalog.ts';

const channel = 'zelvora/catalog_exchange';

export interface CatalogInboxSurroundings {
  readonly hub: CatalogExchangeRights & {
    readonly clientSupport: Listenable;
    readonly settings: { readonly welcomed: boolean };
    readonly platform: Pick<Platform, 'channels' | 'device'>;
  };
  readonly navigator: { readonly isShown: boolean };
  readonly read: (bytes: Uint8Array) => Promise<PortableCatalog | undefined>;
  /** Tells what has come, and whether the shopper wants to look at it. Nothing stands for an unreadable file. */
  readonly ask: (catalog: PortableCatalog | undefined) => Promise<boolean>;
  /** Ends when the shopper has left the catalog. */
  readonly show: (catalog: PortableCatalog) => Promise<unknown>;
}

/** Takes the catalog files that reach the phone, one after another, whenever the shopper can be asked about them. */
export class CatalogInboxState {
  private readonly _around: CatalogInboxSurroundings;
  private _enabled = false;
  private _attached = false;
  private _taking = false;
  /** A file may be waiting. */
  private _pending = false;
  private _scheduled = false;

  constructor(around: CatalogInboxSurroundings) {
    this._around = around;
  }

  get enabled(): boolean {
    return this._enabled;
  }

  /** The shopper is in the store, and nothing lies over it. */
  set enabled(enabled: boolean) {
    // Setting true again does not ask the phone once more. With a file pending, though, any
    // assignment is a new chance, which helps when a condition such as welcomed has changed
    // without a trigger of its own.
    const isNew = enabled && !this._enabled;
    this._enabled = enabled;
    if (isNew || this._pending) this._schedule();
  }

  attach(): () => void {
    const { clientSupport, platform } = this._around.hub;
    this._attached = true;
    const stopHearing = platform.channels.handle(channel, (method, argument) => {
      if (method === 'incoming' && argument === null) this._schedule();
      return null;
    });
    const stopWatching = onResume(platform.device, this._schedule);
    clientSupport.addListener(this._schedule);
    // A file may have come before anybody listened, so one look is taken without being called.
    this._schedule();
    return () => {
      this._attached = false;
      stopHearing();
      stopWatching();
      clientSupport.removeListener(this._schedule);
    };
  }

  /**
   * Asked again after the phone, the reading and the question, since each wait may outlast the
   * conditions.
   */
  private get _usable(): boolean {
    const { hub, navigator } = this._around;
    return (
      this._attached &&
      this._enabled &&
      mayExchangeCatalog(hub) &&
      hub.settings.welcomed &&
      hub.platform.device.state === 'resumed' &&
      navigator.isShown
    );
  }

  /**
   * An arrow field, so that the same function can be added as a listener and removed again.
   */
  private readonly _schedule = (): void => {
    if (!this._attached) return;
    // Set before the return below: a call during a take is thus remembered, and _take acts on it
    // at its end.
    this._pending = true;
    if (this._scheduled || this._taking) return;
    this._scheduled = true;
    afterFrame(() => {
      this._scheduled = false;
      if (this._pending && this._usable && !this._taking) void this._take();
    });
  };

  private async _take(): Promise<void> {
    // Lowered before the phone is asked. Lowering it afterwards would wipe out a call that came
    // during the take.
    this._pending = false;
    this._taking = true;
    try {
      await this._handOver();
    } finally {
      // Without this a failure would leave the flag up and block all later takes.
      this._taking = false;
    }
    if (this._pending) this._schedule();
  }

  private async _handOver(): Promise<void> {
    const { hub, read, ask, show } = this._around;
    const bytes = await askPhone(hub.platform.channels, channel, 'takeCatalog');
    if (!(bytes instanceof Uint8Array) || !this._usable) return;
    const catalog = await read(bytes);
    if (!this._usable) return;
    // Asked even without a catalog, because the shopper is to hear of an unreadable file too.
    const isWanted = await ask(catalog);
    // Waits until the shopper has left the catalog, so the next file has its turn only then.
    if (catalog && isWanted && this._usable) await show(catalog);
  }
}
