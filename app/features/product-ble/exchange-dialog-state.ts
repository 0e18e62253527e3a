/*
 * Keeps the state of one Bluetooth exchange, sending or receiving, and notifies its listeners of
 * changes. start and pick ask the phone over the channel, and the phone's later steps come in
 * through _hear, which takes only those of the present session. A session lasts from start until a
 * received link, an end word, a failed call or cancel. Two static fields bind the instances
 * together: a counter that gives each session its own number, and the one instance that may use
 * the radio.
 */
import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { Product } from '../../domain/product.ts';
import type { StoreLink } from '../../domain/store-link.ts';
import { askPhone } from '../../platform/ask-phone.ts';
import type { BluetoothStep, PhoneCallOn, Unread } from '../../platform/phone-methods.ts';
import { type Channels, NoHandlerError } from '../../platform/platform.ts';
import { productIdUrl } from '../links/page-paths.ts';
import { PwaRoute } from '../links/pwa-route.ts';

/**
 * Serves both the type and the check in isEndWord. The phone may report any of these; failed and
 * invalid are also set by this class itself.
 */
const endWords = [
  'denied',
  'location',
  'disabled',
  'unsupported',
  'empty',
  'expired',
  'stopped',
  'invalid',
  'failed',
] as const;
type EndWord = (typeof endWords)[number];
export type ExchangeWord =
  'ready' | 'starting' | 'advertising' | 'scanning' | 'reading' | 'received' | EndWord;

const channel = 'zelvora/product-ble';
const mostCodes = 6;

/**
 * Passes the public link of one product to a phone nearby, or takes one. The phone's radio serves the newest
 * exchange only: a new one ends the one before.
 */
export class ExchangeDialogState extends ChangeNotifier {
  private static _sessionCounter = 0;
  private static _current: ExchangeDialogState | undefined;

  /** What is sent; nothing while receiving. */
  readonly product: Product | undefined;
  private readonly _channels: Channels;
  private readonly _stopHearing: () => void;
  private _session: number | undefined;
  private _state: ExchangeWord = 'ready';
  private _code: string | undefined;
  private _codes: readonly string[] = [];
  private _link: StoreLink | undefined;

  constructor(channels: Channels, product?: Product) {
    super();
    this._channels = channels;
    this.product = product;
    // The older dialog is stopped before this one takes its place, so its stop goes out ahead of
    // any call made here.
    ExchangeDialogState._current?.cancel();
    ExchangeDialogState._current = this;
    this._stopHearing = channels.handle(channel, (method, argument) => {
      if (method !== 'state') throw new NoHandlerError(channel, method);
      this._hear(argument);
      return null;
    });
  }

  get sending(): boolean {
    return this.product !== undefined;
  }

  /** The phone's radio is at work. */
  get running(): boolean {
    return this._session !== undefined;
  }

  get state(): ExchangeWord {
    return this._state;
  }

  /** Names this phone on the screen of the other one. */
  get code(): string | undefined {
    return this._code;
  }

  /** The phones that send something. */
  get codes(): readonly string[] {
    return this._codes;
  }

  get link(): StoreLink | undefined {
    return this._link;
  }

  async start(): Promise<void> {
    // A second press while running does nothing, and a dialog that was replaced or disposed of can
    // never start again.
    if (this.running || ExchangeDialogState._current !== this) return;
    // Counted up before use, so the first session is 1 and 0 never belongs to one.
    const session = ++ExchangeDialogState._sessionCounter;
    this._session = session;
    this._state = 'starting';
    this._code = undefined;
    this._codes = [];
    this._link = undefined;
    this.notifyListeners();
    if (!this.product) {
      await this._call('scan', { session });
      return;
    }
    const sku = this.product.sku.trim();
    // The sku goes along only if it has 6 to 13 digits after trimming; otherwise the property is
    // left out altogether, as spreading false adds nothing.
    await this._call('send', { session, productId: this.product.id, ...(isCode(sku) && { sku }) });
  }

  /** Reads the link from the phone that shows this code. */
  async pick(code: string): Promise<void> {
    const session = this._session;
    // Once a code is picked the state is no longer scanning, so a quick second pick ends here.
    if (session === undefined || this._state !== 'scanning' || !this._codes.includes(code)) return;
    this._codes = [];
    this._state = 'reading';
    this.notifyListeners();
    await this._call('read', { session, code });
  }

  /** Ends what the radio does; the state stays as it was. */
  cancel(): void {
    const session = this._session;
    if (session === undefined) return;
    // Cleared before the phone is told, so that late steps of this session, and a call still
    // waiting for its answer, find that it is over.
    this._session = undefined;
    // Nobody waits for the answer.
    this._channels.invoke(channel, 'stop', { session }).catch(() => undefined);
  }

  override dispose(): void {
    this.cancel();
    this._stopHearing();
    // A newer dialog may already have taken the place, and it must keep it.
    if (ExchangeDialogState._current === this) ExchangeDialogState._current = undefined;
    super.dispose();
  }

  private async _call(...call: PhoneCallOn<typeof channel>): Promise<void> {
    // Any answer but true counts as a failure.
    if ((await askPhone(this._channels, channel, ...call)) === true) return;
    // The answer may come after the dialog was closed, stopped or started anew; an old failure
    // must not end the newer session.
    if (this.disposed || this._session !== call[1].session) return;
    this.cancel();
    this._state = 'failed';
    this.notifyListeners();
  }

  private _hear(step: Unread<BluetoothStep>): void {
    // running is asked as well because a step without a session would otherwise equal the
    // undefined session of an idle dialog.
    if (this.disposed || !this.running || !step || step.session !== this._session) return;
    const { state, code, codes, url } = step;
    // May come again within a session; the newer code then replaces the older.
    if (this.sending && state === 'advertising' && isCode(code)) {
      this._code = code;
      this._state = 'advertising';
    } else if (!this.sending && state === 'scanning' && this._isScanning && Array.isArray(codes)) {
      // The limit applies before duplicates are removed: of seven valid codes whose first two are
      // equal, six are kept and five remain.
      this._codes = [...new Set(codes.filter(isCode).slice(0, mostCodes))];
      this._state = 'scanning';
    } else if (!this.sending && state === 'received' && this._state === 'reading') {
      // The phone is done once the link is there, so the session ends without a stop.
      this._session = undefined;
      this._link = readProductLink(url);
      this._state = this._link ? 'received' : 'invalid';
    } else if (isEndWord(state)) {
      this._session = undefined;
      this._codes = [];
      this._code = undefined;
      this._state = state;
    } else {
      // The step does not fit what the dialog is doing, so nothing changed and nobody is notified.
      return;
    }
    this.notifyListeners();
  }

  private get _isScanning(): boolean {
    return this._state === 'starting' || this._state === 'scanning';
  }
}

function isCode(value: unknown): value is string {
  // Only the digits 0 to 9 pass; those of other scripts do not.
  return typeof value === 'string' && /^[0-9]{6,13}$/.test(value);
}

function isEndWord(value: unknown): value is EndWord {
  return endWords.some((word) => word === value);
}

/** Only the one plain form is taken: the other phone may be anybody's. */
function readProductLink(url: unknown): StoreLink | undefined {
  if (typeof url !== 'string') return undefined;
  const link = PwaRoute.fromAppLink(url)?.link;
  // The address is built anew from the id that was read and must equal the received text to the
  // letter. A query after an otherwise right address is therefore enough to refuse it.
  return link?.productId !== undefined && url === productIdUrl(link.productId).toString() ? link : undefined;
}
