import { createTestPlatform, type TestPlatform } from '../../host/test-platform.testing.ts';
import { ConnectionError } from '../base/errors.ts';
import { FakeClock, settle } from '../base/fake-clock.testing.ts';
import { instantText } from '../base/instant.ts';
import type { JsonObject, JsonValue } from '../base/json.ts';
// Loaded on demand by the application; here at once, so that no test waits for a file.
import '../data/replica/search/local-catalog.ts';
import { ScriptedSocket } from '../data/live/live-scene.testing.ts';
import { type ScriptedRequest, ScriptedShop, sampleProduct } from '../data/scripted-shop.testing.ts';
import { StoreRepository } from '../data/store-repository.ts';
import { CatalogChange } from '../domain/catalog-change.ts';
import type { HostSocket, SocketRequest, Sockets } from '../platform/platform.ts';
import { ViewPlace } from '../toolkit/pages/view-place.ts';
import type { HubDuties } from './hub-duties.ts';
import { WholeAppState } from './whole-app-state.testing.ts';

const route = '/app-api/products';

/** Counts the calls to the phone that have not ended, so that a test can wait for the last one. */
class PhoneCalls {
  pending = 0;

  watch<T extends object>(service: T): T {
    return new Proxy(service, {
      get: (target, name) => {
        const member: unknown = Reflect.get(target, name, target);
        if (typeof member !== 'function') return member;
        return (...args: unknown[]) => {
          const result: unknown = member.apply(target, args);
          return result instanceof Promise ? this._follow(result) : result;
        };
      },
    });
  }

  private async _follow(call: Promise<unknown>): Promise<unknown> {
    this.pending++;
    try {
      const result = await call;
      const isService = typeof result === 'object' && result !== null && 'close' in result;
      return isService ? this.watch(result) : result;
    } finally {
      this.pending--;
    }
  }
}

/** Lets a test at the duties behind the face. */
class OpenAppState extends WholeAppState {
  get hub(): HubDuties {
    return this._hub;
  }
}

/** The whole hub with a shop that answers as the test says and a clock that stands still. */
export class HubScene implements Sockets {
  readonly clock = new FakeClock();
  readonly shop = new ScriptedShop();
  readonly phone: TestPlatform;
  /** What the shop has, by id. Change it and tell the hub. */
  readonly products = new Map<number, JsonObject>();
  revision = 'r1';
  readonly capabilities: Record<string, JsonValue> = { catalog: true, product_models: true };
  readonly endpoints: Record<string, JsonValue> = {};
  readonly bootstrap: Record<string, JsonValue> = { categories: [{ id: 5, name: 'Boards', slug: 'boards' }] };
  /** The websockets that the hub has opened. */
  readonly sockets: ScriptedSocket[] = [];
  state: OpenAppState;
  private readonly _calls = new PhoneCalls();

  constructor({ products = [1, 2, 3] }: { products?: readonly number[] } = {}) {
    for (const id of products) this.put(id);
    this.phone = createTestPlatform();
    this._answer();
    this.state = this.restart();
  }

  async connect(request: SocketRequest): Promise<HostSocket> {
    if (!this.shop.online) throw new ConnectionError('Offline');
    const socket = new ScriptedSocket(request);
    this.sockets.push(socket);
    return socket;
  }

  /** A view shows these products from now on. */
  see(...ids: readonly number[]): void {
    for (const id of ids) this.state.inSight.show(id, new ViewPlace());
  }

  /** The next run of the application on the same phone. Its list is in sight. */
  restart(): OpenAppState {
    const { platform: phone } = this.phone;
    const platform = {
      ...phone,
      http: this.shop,
      sockets: this,
      files: this._calls.watch(phone.files),
      preferences: this._calls.watch(phone.preferences),
      databases: this._calls.watch(phone.databases),
      secureStore: this._calls.watch(phone.secureStore),
    };
    const repository = new StoreRepository(platform, this.clock);
    this.state = new OpenAppState(repository, { platform, clock: this.clock });
    this.see(1, 2, 3);
    return this.state;
  }

  put(id: number, more: Record<string, JsonValue> = {}): void {
    const usual = { prices: { price: '1000', currency_code: 'IRT' }, type: 'simple', is_purchasable: true };
    this.products.set(id, sampleProduct(id, { ...usual, ...this.products.get(id), ...more }));
  }

  /** The duties behind the face. */
  get hub(): HubDuties {
    return this.state.hub;
  }

  get ids(): string {
    return this.state.products.map(({ id }) => id).join();
  }

  /** The shop says on its websocket that something has happened. */
  async happen(event: string, data: JsonObject = {}): Promise<void> {
    this.hub.changes.apply(CatalogChange.event(event, data));
    await this.settle(400);
  }

  /** Lets time pass until everything that was under way has ended. */
  async settle(ms = 0): Promise<void> {
    await this.clock.advance(ms);
    for (let quiet = 0; quiet < 3; quiet = this._calls.pending > 0 ? 0 : quiet + 1) await settle();
  }

  /** Starts the application and forgets what it asked the shop. */
  async start(): Promise<void> {
    const started = this.state.initialize();
    await this.settle();
    await started;
    this.shop.takePaths();
  }

  async signIn(id = 7, session = 'session-one'): Promise<void> {
    const profile = { id, identity: { phone_verified: true } };
    this.shop.on('/app-api/account/profile', { body: { profile } });
    await this.state.auth.acceptPhoneAuthentication({
      registered: true,
      access_token: `token-${session}`,
      session_id: session,
      expires_at: instantText(this.clock.now() + 100 * 86_400_000),
      profile,
    });
    this.state.auth.notifyListeners();
    await this.settle();
  }

  /** What was asked of the shop since the last call, without its prefix, each path once. */
  takeAsked(): string[] {
    return [...new Set(this.shop.takePaths().map((path) => path.replace('/app-api', '')))];
  }

  async dispose(): Promise<void> {
    this.state.repository.dispose();
    await this.phone.dispose();
  }

  private _answer(): void {
    const { shop } = this;
    shop.on('/app-api/bootstrap', () => ({
      body: { ...this.bootstrap, capabilities: this.capabilities, endpoints: this.endpoints },
    }));
    shop.on('/app-api/categories', { body: [] });
    shop.on(route, ({ query }: ScriptedRequest) => {
      const matches = [...this.products.values()].filter(({ name }) =>
        String(name).includes(query.search ?? ''),
      );
      return {
        body: {
          items: matches,
          pagination: { total: matches.length, has_more: false },
          revision: this.revision,
        },
      };
    });
    for (let id = 1; id < 20; id++) {
      shop.on(`${route}/${id}`, () => {
        const product = this.products.get(id);
        return product ? { body: { ...product, description: `About ${id}` } } : { status: 404 };
      });
      shop.on(`/wp-json/wc/store/v1/products/${id}`, 404);
    }
  }
}
