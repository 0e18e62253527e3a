import { ConnectionError } from '../../app/base/errors.ts';
import type { HttpClient, HttpRequest, HttpResponse, SecureStore } from '../../app/platform/platform.ts';
import type { Chance } from './chance.ts';
import type { Ledger } from './ledger.ts';
import type { HostCall, PhoneHost } from './phone-host.ts';
import type { ShopAnswer, ShopGate } from './shop-gate.ts';
import { Life, type World } from './world.ts';

const cartKey = 'zelvora.cloud-cart';
/** With these a shop refuses a batch that it can't take, or can't do anything. */
const refusals = [400, 413, 422, 500] as const;

interface PhoneOptions {
  readonly name: string;
  readonly host: PhoneHost;
  readonly gate: ShopGate;
  readonly world: World;
  readonly ledger: Ledger;
  readonly chance: Chance;
  /** The application has just been killed. */
  readonly onKill?: () => void;
  /** Starts the application again after a kill. */
  readonly onRestart: () => void;
}

/**
 * A phone in a bad part of town. Between application and host each call takes its time, requests and answers
 * get lost, come late or come twice, the store is full at times, and the host may be killed within any call.
 */
export class Phone {
  readonly name: string;
  /** For each kill, whether the call that it cut off had its effect. */
  outcomes = '';
  life: Life;
  private readonly _options: PhoneOptions;
  private _isDoomed = false;
  private _isCalm = false;
  private readonly _sent = new Set<HttpRequest['body']>();

  constructor(options: PhoneOptions) {
    this.name = options.name;
    this.life = new Life(options.world);
    this._options = options;
  }

  /** The host will not survive its next call. */
  doom(): void {
    this._isDoomed = true;
  }

  /** From now on nothing goes wrong any more. */
  calm(): void {
    this._isDoomed = false;
    this._isCalm = true;
  }

  get secureStore(): SecureStore {
    const { life } = this;
    return {
      read: (key) => this._call(life, 1, ({ secureStore }) => secureStore.read(key)),
      delete: (key) => {
        if (this._goesWrong(0.1)) this.doom(); // what follows may still need what is gone
        return this._call(life, 1, ({ secureStore }) => secureStore.delete(key));
      },
      readAll: () => this._call(life, 1, ({ secureStore }) => secureStore.readAll()),
      write: async (key, value) => {
        if (this._goesWrong(0.01)) throw new Error('The store is full');
        if (this._goesWrong(0.02)) this.doom();
        await this._call(life, 1, async ({ secureStore }) => {
          await secureStore.write(key, value);
          if (key === cartKey) await this._noteCarts(secureStore);
        });
      },
    };
  }

  get http(): HttpClient {
    const { life } = this;
    return {
      send: (request) => this._send(life, request),
      download: () => Promise.reject(new Error('Nobody here downloads')),
      setProxy: async () => undefined,
    };
  }

  private async _send(life: Life, { signal: _, ...request }: HttpRequest): Promise<HttpResponse> {
    // Without its signal: what the application no longer waits for is on its way all the same.
    const { gate, world, chance } = this._options;
    const { url } = request;
    // One that it has taken before it would never refuse.
    const isNew = request.body === undefined || !this._sent.has(request.body);
    this._sent.add(request.body);
    if (isNew && url.endsWith('/cart') && this._goesWrong(0.08)) {
      await this._wait(life, this._delay());
      return readResponse({ status: chance.pick(refusals), headers: [], body: Buffer.from('{}') });
    }
    if (this._goesWrong(0.06)) {
      await this._wait(life, this._delay());
      throw new ConnectionError('The request was lost', { url });
    }
    if (this._goesWrong(0.06)) {
      // A copy that took another way; it may even be the first to arrive, and nobody hears its answer.
      world.plan(chance.below(40_000), async () => void (await gate.ask(request)));
    }
    const delayMs = this._delay();
    if (this._goesWrong(0.5)) {
      // What has left the phone arrives, also when the phone has died since.
      world.plan(delayMs, async () => void (life.isOver && (await gate.ask(request))));
    }
    const answer = await this._call(life, delayMs, (calls) => calls.send(request));
    // The moment that matters most: the shop has done it, and the phone has not written it down yet.
    if (request.method !== 'GET' && this._goesWrong(0.08)) this.doom();
    await this._wait(life, this._delay());
    if (this._goesWrong(0.1)) throw new ConnectionError('The answer was lost', { url });
    return readResponse(answer);
  }

  /** Reaches the host after a while, and the application again a little later, if both still live. */
  private _call<T>(life: Life, delayMs: number, call: HostCall<T>): Promise<T> {
    const { host, world } = this._options;
    return new Promise((resolve, reject) => {
      world.plan(delayMs, async () => {
        if (life.isOver) return;
        if (this._isDoomed) {
          await this._die(call);
          return;
        }
        const end = await host.run(call).then(
          (value) => () => resolve(value),
          (error: unknown) => () => reject(error),
        );
        life.clock.after(1, end);
      });
    });
  }

  private async _die(call: HostCall<unknown>): Promise<void> {
    const { host, ledger, world, onKill, onRestart } = this._options;
    this.life.end();
    onKill?.();
    this._isDoomed = false;
    this.outcomes += (await host.killDuring(call)) ? '1' : '0';
    await host.run(({ secureStore }) => this._noteCarts(secureStore));
    ledger.killed(this.name);
    world.plan(500, () => {
      this.life = new Life(world);
      onRestart();
    });
  }

  /** The ledger sees what the phone would remember now. */
  private async _noteCarts(store: Pick<SecureStore, 'read'>): Promise<void> {
    const text = await store.read(cartKey);
    if (text !== undefined) this._options.ledger.stored(this.name, text);
  }

  private _wait(life: Life, delayMs: number): Promise<void> {
    return new Promise((resolve) => life.clock.after(delayMs, resolve));
  }

  private _goesWrong(probability: number): boolean {
    return !this._isCalm && this._options.chance.happens(probability);
  }

  /** Mostly quick, at times longer than the application waits. */
  private _delay(): number {
    const { chance } = this._options;
    return this._goesWrong(0.05) ? chance.below(40_000) : 5 + chance.below(200);
  }
}

function readResponse({ status, headers, body }: ShopAnswer): HttpResponse {
  return {
    status,
    reason: '',
    headers: new Map(headers),
    headerList: headers,
    body: (async function* () {
      yield body;
    })(),
    cancel: () => undefined,
  };
}
