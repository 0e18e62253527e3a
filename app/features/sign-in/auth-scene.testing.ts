import { ConnectionError } from '../../base/errors.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { instantText } from '../../base/instant.ts';
import type { JsonObject } from '../../base/json.ts';
import { BoundedHttp } from '../../data/bounded-http.ts';
import { type ScriptedAnswer, ScriptedShop } from '../../data/scripted-shop.testing.ts';
import { PendingSessionStorage } from '../../data/session/session-storage.ts';
import { shopOrigin } from '../../data/shop-address.ts';
import { type Channels, type HostValue, NoHandlerError, type Platform } from '../../platform/platform.ts';
import { AuthController, type AuthOptions } from './auth-controller.ts';
import type { AuthDuties } from './auth-duties.ts';

export const phone = '+989121234567';

interface HeldAnswer {
  /** The question has come. */
  readonly asked: Promise<void>;
  give(body: JsonObject, status?: number): void;
  fail(): void;
}

/** Lets a test at the duties behind the controller. */
class OpenAuthController extends AuthController {
  get duties(): AuthDuties {
    return this._duties;
  }
}

/** A session controller for tests, with a shop that answers as told. `restart` is the next run of the application. */
export class AuthScene {
  readonly clock = new FakeClock();
  readonly shop = new ScriptedShop();
  readonly storage = new PendingSessionStorage();
  readonly mergeStorage = new PendingSessionStorage();
  readonly continuationStorage = new PendingSessionStorage();
  /** What the phone answers, by the name of the method. */
  readonly host = new Map<string, (argument: HostValue) => HostValue | Promise<HostValue>>();
  readonly platform = { channels: this._channels() } as Platform;
  readonly options: Partial<AuthOptions>;
  auth: OpenAuthController;

  constructor(options: Partial<AuthOptions> = {}) {
    this.options = options;
    this.auth = this.restart();
    this.shop.on('/app-api/account/profile', () => ({ body: { profile: this.profile() } }));
  }

  restart(): OpenAuthController {
    this.auth = new OpenAuthController(shopOrigin.toString(), new BoundedHttp(this.shop, this.clock), {
      platform: this.platform,
      storage: this.storage,
      mergeStorage: this.mergeStorage,
      continuationStorage: this.continuationStorage,
      ...this.options,
    });
    return this.auth;
  }

  profile(id = 7): JsonObject {
    return { id, display_name: 'سارا', identity: { phone_verified: true } };
  }

  /** What the shop gives to somebody who has signed in. */
  session(more: JsonObject = {}): JsonObject {
    return {
      registered: true,
      access_token: 'token-one',
      session_id: 'session-one',
      expires_at: instantText(this.clock.now() + 3_600_000),
      profile: this.profile(),
      ...more,
    };
  }

  /** As every road of signing in ends: the session is taken, and the listeners hear of it. */
  async signIn(more: JsonObject = {}): Promise<AuthController> {
    await this.auth.acceptPhoneAuthentication(this.session(more));
    this.auth.notifyListeners();
    return this.auth;
  }

  /** Makes the shop wait with its answer to a path until the test gives one. */
  hold(path: string): HeldAnswer {
    const asked = Promise.withResolvers<void>();
    const answer = Promise.withResolvers<ScriptedAnswer>();
    this.shop.on(path, () => {
      asked.resolve();
      return answer.promise;
    });
    return {
      asked: asked.promise,
      give: (body, status = 200) => answer.resolve({ status, body }),
      fail: () => answer.reject(new ConnectionError('Connection lost')),
    };
  }

  /** The bodies that were sent to a path of the application's routes. */
  sent(path: string): JsonObject[] {
    const requests = this.shop.requests.filter((request) => request.path === `/app-api${path}`);
    return requests.map(({ body }) => JSON.parse(body));
  }

  /** An instant as the shop writes it. */
  inSeconds(seconds: number): string {
    return instantText(this.clock.now() + seconds * 1000);
  }

  /** The stored record of the session. */
  async record(): Promise<JsonObject | undefined> {
    const text = await this.storage.read();
    return text === undefined ? undefined : JSON.parse(text);
  }

  private _channels(): Channels {
    return {
      invoke: async (...[channel, method, argument = null]) => {
        const answer = this.host.get(method);
        if (!answer) throw new NoHandlerError(channel, method);
        return answer(argument);
      },
      handle: () => () => undefined,
      listen: () => () => undefined,
    };
  }
}
