import { randomInt } from 'node:crypto';
import { buildSettings } from '../../app/base/build-settings.ts';
import { isInteger } from '../../app/base/json.ts';
import type { BluetoothStep } from '../../app/platform/phone-methods.ts';
import { BluetoothAir } from '../bluetooth-air.ts';
import type { Host } from '../host.ts';
import { askPage, type Page } from '../host-channels.ts';

const advertisingMs = 60_000;
const scanningMs = 60_000;
/** So long a phone looks around until it says that nobody is there. */
const lonelyMs = 15_000;
const lookEveryMs = 300;
/** So long the codes of a turn stay in sight. */
const turnMs = 6000;

const channel = 'zelvora/product-ble';

/** The phone's radio: passes the public link of a product to a phone near it, or takes one. */
export function productBle({ channels, phone }: Host) {
  const sessions = new Map<Page, RadioSession>();

  /** Each order of a page begins anew; only "read" goes on with what "scan" has found. */
  const order =
    <Order extends { readonly session?: unknown }>(
      run: (session: RadioSession, air: BluetoothAir, order: Order) => boolean,
    ) =>
    (argument: Order | null, page: Page): boolean => {
      if (!argument || !isInteger(argument.session)) return false;
      sessions.get(page)?.end();
      const session = new RadioSession(page, argument.session);
      if (!sessions.has(page)) void page.closed.then(() => sessions.get(page)?.end());
      sessions.set(page, session);
      const { bluetooth } = phone;
      if (bluetooth === 'on') return run(session, new BluetoothAir(phone.air), argument);
      session.finish(bluetooth);
      return true;
    };

  return channels.answer(channel, {
    send: order((session, air, { productId, sku }) => {
      if (!isInteger(productId) || productId < 1) return false;
      const code = freeCode(air, sku);
      const url = `https://${buildSettings.webAppHost}/product/id/${productId}/`;
      session.onEnd(air.advertise(code, url, advertisingMs));
      session.tell('advertising', { code });
      session.after(advertisingMs, () => session.finish('expired'));
      return true;
    }),
    scan: order((session, air) => {
      let told: string | undefined;
      let aloneMs = 0;
      const began = Date.now();
      const look = () => {
        const codes = air.codesInTurn(Math.floor((Date.now() - began) / turnMs));
        if (codes.join() !== told) session.tell('scanning', { codes });
        told = codes.join();
        aloneMs = codes.length === 0 ? aloneMs + lookEveryMs : 0;
        if (aloneMs > lonelyMs) session.finish('empty');
        else session.after(lookEveryMs, look);
      };
      look();
      session.after(scanningMs, () => session.finish('expired'));
      return true;
    }),
    read: order((session, air, { code }) => {
      if (!isCode(code)) return false;
      session.after(lookEveryMs, () => {
        const url = air.read(code);
        if (url === undefined) session.finish('failed');
        else session.finish('received', { url });
      });
      return true;
    }),
    stop: (argument, page) => {
      const session = sessions.get(page);
      if (argument?.session === session?.id) session?.finish('stopped');
      return true;
    },
  });
}

/** What the radio does for one page, until it is done or somebody ends it. */
class RadioSession {
  readonly id: number;
  private readonly _page: Page;
  private readonly _ends: (() => void)[] = [];
  private _isOver = false;

  constructor(page: Page, id: number) {
    this._page = page;
    this.id = id;
  }

  tell(state: BluetoothStep['state'], more: Partial<BluetoothStep> = {}): void {
    const step = { session: this.id, state, ...more };
    // A page that has closed its dialog no longer listens.
    askPage(this._page, channel, 'state', step).catch(() => undefined);
  }

  after(ms: number, act: () => void): void {
    const timer = setTimeout(() => this._isOver || act(), ms);
    this.onEnd(() => clearTimeout(timer));
  }

  onEnd(act: () => void): void {
    this._ends.push(act);
  }

  finish(state: BluetoothStep['state'], more?: Partial<BluetoothStep>): void {
    if (this._isOver) return;
    this.end();
    this.tell(state, more);
  }

  end(): void {
    this._isOver = true;
    for (const act of this._ends.splice(0)) act();
  }
}

function isCode(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9]{6,13}$/.test(value);
}

/** The product's own, unless somebody near sends under it already: by the code the receiver tells two senders apart. */
function freeCode({ codes }: BluetoothAir, wanted: unknown): string {
  let code = wanted;
  while (!isCode(code) || codes.includes(code)) code = String(randomInt(1_000_000)).padStart(6, '0');
  return code;
}
