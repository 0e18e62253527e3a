/*
 * Connects the app with the phone's push channel and messaging client, and turns what the phone
 * sends into broadcasts. `initialize` comes first: it passes the gate, attaches the listeners and
 * sets the client that registration and topics depend on. Two chains keep order, one for binding
 * and clearing, the other for registrations and topics. Choices are kept by the phone, so its
 * status is read again inside the chain before a topic changes. Leaving a topic ends the
 * registration too, once releases, catalog, stories and the consent to order notices no longer
 * need it.
 */
import { Broadcast } from '../../base/broadcast.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import { type Deferred, deferred } from '../../base/deferred.ts';
import { StateError } from '../../base/errors.ts';
import { isJsonObject, type JsonObject, objectMap } from '../../base/json.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { SingleFlight } from '../../base/single-flight.ts';
import { within } from '../../base/time-limit.ts';
import type { PhoneCallOn, PushWord } from '../../platform/phone-methods.ts';
import { type Channels, HostError, type HostValue, NoHandlerError } from '../../platform/platform.ts';
import type { OrderNotice } from '../notices/order-notice.ts';
import { FirebaseMessaging } from './firebase-messaging.ts';
import { PushEnvelope } from './push-envelope.ts';

const pushChannel = 'zelvora/push';
const storyTopic = 'zelvora_stories';
const releaseTopic = 'zelvora_direct_releases';
const catalogTopic = 'zelvora_catalog_refresh';

/**
 * Limits in milliseconds for one request to the messaging client. The topic chain is held
 * meanwhile, so without them a request that does not end would block the later ones.
 */
const subscribeMs = 25_000;
const unsubscribeMs = 20_000;
const unregisterMs = 8000;

/**
 * Optional members that are undefined are left out of the message to the phone. `orderNotice` has
 * an effect only if its event is the one in `expectedHint`.
 */
export interface UnreadCount {
  readonly bindingId: string;
  readonly unreadCount: number;
  /** The newest unread notice of an order. */
  readonly eventId?: string | undefined;
  /** The notice that the phone shows, as it said itself. */
  readonly expectedHint?: string | undefined;
  /** That notice has been read. */
  readonly hintRead: boolean;
  /** What that notice should say. */
  readonly orderNotice?: OrderNotice | undefined;
}

/** What carries push messages and everything that they need of the phone. */
export interface PushTransport {
  readonly installationIds: Broadcast<string>;
  readonly envelopes: Broadcast<PushEnvelope>;
  readonly accountHints: Broadcast;
  /** Whether push can be used on this installation. */
  initialize(): Promise<boolean>;
  /** Answers with the id of this installation. */
  register(): Promise<string>;
  unregister(): Promise<void>;
  /**
   * With `request` the shopper may be asked; without it the present setting is only read.
   */
  permission(request: boolean): Promise<boolean>;
  bind(bindingId: string, expiresAt: number): Promise<void>;
  clearBinding(): Promise<void>;
  setUnread(count: UnreadCount): Promise<void>;
  activeOrderHint(bindingId: string): Promise<string | undefined>;
  claimForeground(bindingId: string, eventId: string): Promise<boolean>;
}

/**
 * Push messages and topics, over the phone's push client. Registrations and topics change one after another, and so do
 * bindings.
 */
export class FirebasePushTransport implements PushTransport {
  readonly channels: Channels;
  /** The shopper has agreed to order notices. */
  readonly consent: () => boolean;
  readonly installationIds = new Broadcast<string>();
  readonly envelopes = new Broadcast<PushEnvelope>();
  /** The unread notices should be counted again. */
  readonly accountHints = new Broadcast();
  readonly releaseChanges = new Broadcast();
  readonly storyChanges = new Broadcast();
  /**
   * Words that the phone sends as bare text, with the broadcast for each. The broadcasts must be
   * declared above, since fields are set in order and the table would otherwise hold undefined.
   */
  private readonly _words: Readonly<Record<PushWord, Broadcast>> = {
    'account.hint.received': this.accountHints,
    'direct.release.received': this.releaseChanges,
    'story.opened': this.storyChanges,
  };
  private readonly _clock: Clock;
  private readonly _starting = new SingleFlight<boolean>();
  private readonly _bindings = new SerialChain();
  private readonly _topics = new SerialChain();
  /**
   * Set as the last step of a successful start, so its presence is what `initialized` means.
   */
  private _client: FirebaseMessaging | undefined;
  /**
   * The registration now waiting for its id. One place is enough, because registrations take turns
   * in `_topics`.
   */
  private _pendingId: Deferred<string> | undefined;
  /** Rises with every clearing, which ends all earlier bindings. */
  private _binding = 0;

  constructor({
    channels,
    consent,
    clock = systemClock,
  }: {
    channels: Channels;
    consent: () => boolean;
    clock?: Clock;
  }) {
    this.channels = channels;
    this.consent = consent;
    this._clock = clock;
  }

  get initialized(): boolean {
    return this._client !== undefined;
  }

  /**
   * Calls made during a start share it. A phone that lacks the channel or fails at it gives false;
   * other errors reach the caller. After either, a later call tries again.
   */
  initialize(): Promise<boolean> {
    return this._starting.run(async () => {
      if (this._client) return true;
      try {
        return await this._start();
      } catch (error) {
        if (error instanceof NoHandlerError || error instanceof HostError) return false;
        throw error;
      }
    });
  }

  /**
   * Asks for a registration and then waits for its id, which comes through `onRegistered` and not
   * as the answer. It takes its own turn in `_topics`, so it must not be awaited from inside that
   * chain: it would wait for the very task that waits for it.
   */
  async register(): Promise<string> {
    const client = this._client;
    if (!client) throw new StateError('Push unavailable');
    return this._topics.run(async () => {
      // Made before the client is asked, because the id may come while that call is still running;
      // the promise keeps it until the second wait. The two limits follow each other, 20 and then
      // 15 seconds, so a registration can take up to 35.
      const pending = deferred<string>();
      this._pendingId = pending;
      try {
        await within(this._clock, 20_000, client.register(), 'Registration did not end');
        return await within(this._clock, 15_000, pending.promise, 'No installation id came');
      } finally {
        if (this._pendingId === pending) this._pendingId = undefined;
      }
    });
  }

  async unregister(): Promise<void> {
    const client = this._client;
    if (!client) return;
    await this._topics.run(async () => {
      // Asked inside the chain, after earlier changes of topics have ended, so that their outcome
      // counts.
      if (!(await this.registrationUnused())) return;
      // Automatic start goes off first, as the messaging library could otherwise make a new
      // registration by itself.
      await client.setAutoInitEnabled(false);
      await client.unregister();
    });
  }

  /** Whether nothing needs push messages any more; what can't be told counts as a need. */
  async registrationUnused(): Promise<boolean> {
    const release = await this.releaseStatus();
    // Releases are no need if either member is exactly false. An empty answer has neither, so both
    // comparisons hold and the registration is kept.
    if (release.available !== false && release.requested !== false) return false;
    if ((await this._catalogStatus()).requested !== false) return false;
    if ((await this.storyStatus()).requested !== false) return false;
    return !this.consent();
  }

  async permission(request: boolean): Promise<boolean> {
    if (!this._client) return false;
    const { authorizationStatus } = request
      ? await this._client.requestPermission()
      : await this._client.getNotificationSettings();
    return authorizationStatus === 'authorized' || authorizationStatus === 'provisional';
  }

  // The binding

  async bind(bindingId: string, expiresAt: number): Promise<void> {
    // Taken when `bind` is called, not when its turn comes, so a clearing in between makes this
    // binding outdated.
    const binding = this._binding;
    const isCurrent = () => binding === this._binding;
    await this._bindings.run(async () => {
      if (!isCurrent() || !this.initialized) return;
      await this._invoke('bind', { binding_id: bindingId, expires_at: Math.floor(expiresAt) });
      // Checked again, since a clearing may have come while the phone was binding. The opened
      // notice is taken only for a binding that still holds; otherwise what was just bound is
      // undone.
      if (isCurrent()) {
        const opened = await this._invoke('takeOpened');
        // A moment later, when whoever asked for the binding knows that it holds.
        if (isJsonObject(opened)) this._clock.after(0, () => isCurrent() && this._deliver(opened));
      } else {
        await this._invoke('clearBinding');
      }
    });
  }

  async clearBinding(): Promise<void> {
    // Raised at once, outside the chain, so that bindings still waiting or under way see it.
    // Inside the chain it would come too late for them.
    this._binding++;
    await this._bindings.run(async () => {
      try {
        await this._invoke('clearBinding');
      } catch (error) {
        // Before a start, a missing channel means that there is nothing to clear. Once started,
        // the same error is passed on.
        if (!(error instanceof NoHandlerError) || this.initialized) throw error;
      }
    });
  }

  // The notices that the phone shows

  async setUnread(count: UnreadCount): Promise<void> {
    if (!this.initialized) return;
    const { bindingId, unreadCount, eventId, expectedHint, hintRead, orderNotice } = count;
    // The phone may be showing another notice by now, so status and label are sent only for the
    // event that it named.
    const isVerified = orderNotice !== undefined && orderNotice.eventId === expectedHint;
    // Spreading false or undefined adds nothing, so an unknown value is absent from the message,
    // and `hint_read` is there only when true.
    await this._invoke('setUnread', {
      binding_id: bindingId,
      unread_count: unreadCount,
      ...(eventId !== undefined && { event_id: eventId }),
      ...(expectedHint !== undefined && { expected_hint: expectedHint }),
      ...(hintRead && { hint_read: true }),
      ...(isVerified && {
        verified_event: orderNotice.eventId,
        status: orderNotice.status,
        status_label: orderNotice.label,
      }),
    });
  }

  async activeOrderHint(bindingId: string): Promise<string | undefined> {
    if (!this.initialized) return undefined;
    const hint = await this._invoke('activeOrderHint', { binding_id: bindingId });
    return typeof hint === 'string' ? hint : undefined;
  }

  async claimForeground(bindingId: string, eventId: string): Promise<boolean> {
    // Anything but an exact true, null included, counts as not claimed.
    return (await this._invoke('claimForeground', { binding_id: bindingId, event_id: eventId })) === true;
  }

  // Stories

  async storyStatus(): Promise<JsonObject> {
    return objectMap(await this._invoke('storyStatus'));
  }

  /** Stores what is given; true when that is done. */
  async storyConfigure(choices: {
    discovery?: boolean | undefined;
    requested?: boolean | undefined;
  }): Promise<boolean> {
    const { discovery, requested } = choices;
    // A choice that is undefined is not sent, while false is sent as a choice.
    const stored = await this._invoke('storyConfigure', {
      ...(requested !== undefined && { requested }),
      ...(discovery !== undefined && { discovery }),
    });
    return stored === true;
  }

  /**
   * Brings the story topic in line with what the phone has stored. Push must have been started
   * before; unlike the catalog topic, this does not start it.
   */
  async storyTopicEnabled(enabled: boolean): Promise<void> {
    const client = this._client;
    if (!client) throw new StateError('unavailable');
    if (enabled) {
      // Looked at before registering, so that an inactive choice doesn't create a registration.
      if ((await this.storyStatus()).active !== true) throw new StateError('unavailable');
      await this.register();
    }
    await this._topics.run(async () => {
      // Read again, because the choice may have changed during the registration or the wait for a
      // turn. Switching off while the phone still says `active: true` therefore ends with
      // 'consent'.
      const { topic, active, retiring } = await this.storyStatus();
      if (topic !== storyTopic || active !== enabled) throw new StateError('consent');
      if (enabled) await this._subscribe(client, storyTopic);
      else if (retiring === true) {
        // The order matters: the topic is left, then the phone is told so, and only then is the
        // registration weighed, which reads the story status once more. If leaving fails, the
        // phone is not told that it is done.
        await this._unsubscribe(client, storyTopic);
        if ((await this._invoke('storyRetired')) !== true) throw new StateError('retirement');
        await this._unregisterUnused(client);
      }
    });
  }

  async takeStoryOpened(): Promise<string | undefined> {
    const id = await this._invoke('takeStoryOpened');
    return typeof id === 'string' ? id : undefined;
  }

  async storySettings(): Promise<boolean> {
    return (await this._invoke('storySettings')) === true;
  }

  // Releases

  async releaseStatus(): Promise<JsonObject> {
    return objectMap(await this._invoke('releaseStatus'));
  }

  async releaseConsent(enabled: boolean): Promise<void> {
    // An answer other than true means that the choice was not stored, and the caller must not go
    // on as if it were.
    if ((await this._invoke('releaseConsent', { enabled })) !== true)
      throw new StateError('Cannot persist release notification choice');
  }

  async releaseRetired(): Promise<void> {
    if ((await this._invoke('releaseRetired')) !== true) throw new StateError('Release opt-out pending');
  }

  async followReleases(topic: string): Promise<void> {
    if (topic !== releaseTopic) throw new StateError('Unknown release topic');
    await this.register();
    await this._topics.run(async () => {
      // The wish may have been withdrawn during the registration. In that case this ends quietly,
      // without a subscription.
      const isWanted = (await this.releaseStatus()).requested === true;
      if (isWanted && this._client) await this._subscribe(this._client, releaseTopic);
    });
  }

  async leaveReleases(topic: string): Promise<void> {
    if (topic !== releaseTopic) throw new StateError('Unknown release topic');
    await this._topics.run(async () => {
      if (!this._client) throw new StateError('Push unavailable');
      await this._unsubscribe(this._client, releaseTopic);
      await this._unregisterUnused(this._client);
    });
  }

  // The daily renewal of the catalog

  async catalogTopicEnabled(enabled: boolean): Promise<void> {
    // Starts push if needed, so this can be called without `initialize` before it.
    const isOffered = await this.initialize();
    const client = this._client;
    if (!isOffered || !client) throw new StateError('unavailable');
    if (enabled) await this.register();
    await this._topics.run(async () => {
      // A phone that doesn't know the renewal gives an empty status, which counts as not
      // requested: switching on fails with 'consent', switching off goes on.
      const isRequested = (await this._catalogStatus()).requested === true;
      if (isRequested !== enabled) throw new StateError('consent');
      if (enabled) await this._subscribe(client, catalogTopic);
      else {
        await this._unsubscribe(client, catalogTopic);
        await this._unregisterUnused(client);
      }
    });
  }

  /** Says nothing on a phone that does not know the renewal. */
  private async _catalogStatus(): Promise<JsonObject> {
    try {
      // The catalog has a channel of its own, so `_invoke` does not serve here.
      return objectMap(await this.channels.invoke('zelvora/catalog_refresh', 'status'));
    } catch (error) {
      if (error instanceof NoHandlerError) return {};
      throw error;
    }
  }

  /**
   * Goes from the gate to the client in a fixed order. Listeners are attached after the one call
   * to the client that can fail, so a repeated start does not attach them twice.
   */
  private async _start(): Promise<boolean> {
    const gate = objectMap(await this._invoke('initializeGate'));
    if (gate.contract !== 1 || gate.available !== true) return false;
    const client = FirebaseMessaging.of(this.channels);
    await client.setAutoInitEnabled(false);
    client.onRegistered.listen((id) => {
      // An id must have 16 to 128 letters, digits, underscores or hyphens. 'short' is dropped, and
      // a waiting registration runs on to its limit.
      if (!/^[A-Za-z0-9_-]{16,128}$/.test(id)) return;
      this._pendingId?.resolve(id);
      // Announced even when no registration waits, since the phone can send a new id by itself.
      this.installationIds.add(id);
    });
    this.channels.listen('zelvora/push/events', (event) => this._hear(event));
    this._client = client;
    return true;
  }

  /**
   * Tries the event as an envelope first, then as one of the known words; the rest is ignored.
   * `hasOwn` keeps inherited names such as 'toString' from being taken for a word.
   */
  private _hear(event: HostValue): void {
    const envelope = PushEnvelope.fromNative(event);
    if (envelope) this.envelopes.add(envelope);
    else if (typeof event === 'string' && Object.hasOwn(this._words, event))
      this._words[event as PushWord].add();
  }

  /**
   * Hands on a notice that the shopper opened before the binding held. `takeOpened` gives the bare
   * payload, so the opened mark is added here.
   */
  private _deliver(opened: JsonObject): void {
    const envelope = PushEnvelope.parse(opened, true);
    if (envelope) this.envelopes.add(envelope);
  }

  private _subscribe(client: FirebaseMessaging, topic: string): Promise<void> {
    return within(this._clock, subscribeMs, client.subscribeToTopic(topic), 'Subscription did not end');
  }

  private _unsubscribe(client: FirebaseMessaging, topic: string): Promise<void> {
    return within(
      this._clock,
      unsubscribeMs,
      client.unsubscribeFromTopic(topic),
      'Subscription was not ended',
    );
  }

  /**
   * Runs within the caller's turn in `_topics`. It asks the client directly, because `unregister`
   * would queue behind that turn and both would wait without end.
   */
  private async _unregisterUnused(client: FirebaseMessaging): Promise<void> {
    if (await this.registrationUnused())
      await within(this._clock, unregisterMs, client.unregister(), 'Registration was not ended');
  }

  /**
   * The type of the arguments ties each method name of this channel to what it takes.
   */
  private _invoke(...call: PhoneCallOn<typeof pushChannel>): Promise<HostValue> {
    return this.channels.invoke(pushChannel, ...call);
  }
}
