/*
 * Wraps the push client's channel in typed calls and events. Calls go out through `_invoke`, which
 * turns the phone's errors into `FirebaseError`, and their answers are checked before use. Calls
 * from the phone come in through `_answer`, which checks the payload and passes it to the matching
 * broadcast. Clients come from `of`, which keeps one for each pair of channels and application
 * name, so callers share the same broadcasts.
 */
import { Broadcast } from '../../base/broadcast.ts';
import { FormatError } from '../../base/errors.ts';
import { isJsonObject, type JsonObject } from '../../base/json.ts';
import type { PageMethods, PhoneCallOn } from '../../platform/phone-methods.ts';
import { type Channels, HostError, type HostValue } from '../../platform/platform.ts';
import { RemoteMessage } from './remote-message.ts';

const pushClientChannel = 'zelvora/push-client';

const defaultApp = 'default';

export type AuthorizationStatus =
  'notDetermined' | 'denied' | 'authorized' | 'provisional' | 'deniedPermanently';

/**
 * The order is part of the protocol, because the phone sends a position in this list: 0 is
 * `denied` and 3 is `deniedPermanently`. `notDetermined` has no position and is the fallback in
 * `readSettings`.
 */
const authorizationStatuses: readonly AuthorizationStatus[] = [
  'denied',
  'authorized',
  'provisional',
  'deniedPermanently',
];

export interface NotificationSettings {
  readonly authorizationStatus: AuthorizationStatus;
}

/** The push service refused or failed, as the phone reports it. */
class FirebaseError extends Error {
  override readonly name = 'FirebaseError';
  readonly code: string;

  constructor(code: string, message: string) {
    super(message);
    this.code = code;
  }
}

/** The phone's push client: this installation's registration, its topics and the permission to notify. */
export class FirebaseMessaging {
  /**
   * Weak keys let the clients go together with their channels, even though each client refers back
   * to them.
   */
  private static readonly _clients = new WeakMap<Channels, Map<string, FirebaseMessaging>>();
  /** Ids under which the push service knows this installation, as they are reported. */
  readonly onRegistered = new Broadcast<string>();
  readonly onUnregistered = new Broadcast<string>();
  readonly onTokenRefresh = new Broadcast<string>();
  readonly onMessage = new Broadcast<RemoteMessage>();
  readonly onMessageOpenedApp = new Broadcast<RemoteMessage>();
  /**
   * Stays undefined until the phone has reported it.
   */
  backgroundHandlerExpected: boolean | undefined;
  readonly appName: string;
  private readonly _channels: Channels;

  /**
   * Private, so that `of` is the only way to a client and a second one for the same name cannot
   * take over the channel's handler.
   */
  private constructor(channels: Channels, appName: string) {
    this._channels = channels;
    this.appName = appName;
    channels.handle(pushClientChannel, (method, argument) => this._answer(method, argument));
  }

  /** The one client of an application name on this phone. */
  static of(channels: Channels, appName = defaultApp): FirebaseMessaging {
    const clients = FirebaseMessaging._clients.get(channels) ?? new Map<string, FirebaseMessaging>();
    FirebaseMessaging._clients.set(channels, clients);
    const client = clients.get(appName) ?? new FirebaseMessaging(channels, appName);
    clients.set(appName, client);
    return client;
  }

  /** Ends before the id is known: that comes through `onRegistered`. */
  async register(): Promise<void> {
    await this._invoke('Messaging#register', this._client);
  }

  async unregister(): Promise<void> {
    await this._invoke('Messaging#unregister', this._client);
  }

  async subscribeToTopic(topic: string): Promise<void> {
    // The topic is checked while the argument is built, so an invalid one fails before the phone
    // is called.
    await this._invoke('Messaging#subscribeToTopic', { ...this._client, topic: validTopic(topic) });
  }

  async unsubscribeFromTopic(topic: string): Promise<void> {
    await this._invoke('Messaging#unsubscribeFromTopic', { ...this._client, topic: validTopic(topic) });
  }

  /**
   * The type admits only `false`: callers can turn automatic initialisation off, not on. The
   * answer is checked for its shape, but its value is not compared with the request.
   */
  async setAutoInitEnabled(enabled: false): Promise<void> {
    const answer = await this._invoke('Messaging#setAutoInitEnabled', { ...this._client, enabled });
    if (!isJsonObject(answer) || typeof answer.isAutoInitEnabled !== 'boolean')
      throw new FormatError('Invalid automatic initialisation');
  }

  async requestPermission(): Promise<NotificationSettings> {
    // Asks for alerts, badges and sounds. `provisional` is false, so on Apple systems the request
    // is for full permission, not for quiet delivery on trial.
    const permissions = {
      alert: true,
      announcement: false,
      badge: true,
      carPlay: false,
      criticalAlert: false,
      provisional: false,
      sound: true,
      providesAppNotificationSettings: false,
    };
    return readSettings(await this._invoke('Messaging#requestPermission', { ...this._client, permissions }));
  }

  async getNotificationSettings(): Promise<NotificationSettings> {
    return readSettings(await this._invoke('Messaging#getNotificationSettings', this._client));
  }

  /** Stands in every call. */
  private get _client(): { readonly appName: string } {
    return { appName: this.appName };
  }

  private async _invoke(...call: PhoneCallOn<typeof pushClientChannel>): Promise<HostValue> {
    try {
      return await this._channels.invoke(pushClientChannel, ...call);
    } catch (error) {
      // Only errors reported by the host are translated; others pass through unchanged, such as a
      // fault in the program itself.
      throw error instanceof HostError ? serviceError(error) : error;
    }
  }

  /**
   * Payloads are read before they are broadcast, so a malformed one throws and no listener hears
   * of it. Handled calls return null, as the phone expects no value back.
   */
  private _answer(method: keyof PageMethods[typeof pushClientChannel], argument: unknown): null {
    switch (method) {
      case 'Messaging#onRegistered':
        this.onRegistered.add(readText(argument));
        return null;
      case 'Messaging#onUnregistered':
        this.onUnregistered.add(readText(argument));
        return null;
      case 'Messaging#onTokenRefresh':
        this.onTokenRefresh.add(readText(argument));
        return null;
      case 'Messaging#onMessage':
        this.onMessage.add(RemoteMessage.parse(readMap(argument)));
        return null;
      case 'Messaging#onMessageOpenedApp':
        this.onMessageOpenedApp.add(RemoteMessage.parse(readMap(argument)));
        return null;
      case 'Messaging#backgroundMessageHandlerExpected':
        if (typeof argument !== 'boolean') throw new FormatError('Not a truth value');
        this.backgroundHandlerExpected = argument;
        return null;
      case 'Messaging#onBackgroundMessage':
        // The result is dropped, but the call still rejects an argument that is not a map.
        readMap(argument); // nobody here works on messages in the background
        return null;
      default:
        throw new HostError('not_implemented', `${method} has not been implemented`);
    }
  }
}

function serviceError({ details, message }: HostError): FirebaseError {
  // Both fields must be texts for the service's own code to be used. Otherwise the code is
  // `unknown` and the host's message is kept, so callers always find a code.
  const isNamed =
    isJsonObject(details) && typeof details.code === 'string' && typeof details.message === 'string';
  return isNamed
    ? new FirebaseError(String(details.code), String(details.message))
    : new FirebaseError('unknown', message);
}

function validTopic(topic: string): string {
  // The pattern covers the whole name: 1 to 900 letters, digits or the listed signs. `news-1`
  // passes, while an empty name or `news/1` throws.
  if (!/^[a-zA-Z0-9\-_.~%]{1,900}$/.test(topic)) throw new FormatError('Invalid topic');
  return topic;
}

function readSettings(answer: HostValue): NotificationSettings {
  if (!isJsonObject(answer)) throw new FormatError('Invalid notification settings');
  const { authorizationStatus: status } = answer;
  // 1 gives `authorized`. A number outside the list, such as -1 or 9, finds nothing and becomes
  // `notDetermined`, as does a status that is not a number.
  return {
    authorizationStatus: (typeof status === 'number' && authorizationStatuses[status]) || 'notDetermined',
  };
}

function readText(argument: unknown): string {
  if (typeof argument !== 'string') throw new FormatError('Not a text');
  return argument;
}

function readMap(argument: unknown): JsonObject {
  if (!isJsonObject(argument)) throw new FormatError('Not a map');
  // A shallow copy: replacing a field in it leaves the argument alone, but nested objects are
  // still shared.
  return { ...argument };
}
