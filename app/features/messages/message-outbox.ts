import { ChangeNotifier, type Listenable } from '../../base/change-notifier.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import { intValue } from '../../base/json.ts';
import type { Account } from '../../data/session/account.ts';
import { UnsettledWrites } from '../../data/unsettled-writes.ts';
import type { Platform } from '../../platform/platform.ts';
import { AuthMessageGateway, type MessageGateway } from './message-gateway.ts';
import { wordsOf } from './message-operation.ts';
import { MessageStore } from './message-store.ts';
import { MessageThreadController } from './message-thread-controller.ts';

interface Surroundings {
  readonly auth: Account;
  readonly platform: Pick<Platform, 'secureStore' | 'preferences'>;
  /** Has tried again what could not reach the shop. */
  readonly recovery: {
    keep(data: Listenable & { readonly isCutOff: boolean; heal(): Promise<unknown> }): () => void;
  };
}

/** A message that no page shows, as the list of conversations tells of it. */
export interface WaitingMessage {
  /** Knows the conversation that it has begun as soon as the shop has told. */
  readonly thread: Readonly<MessageThreadController>;
  /** None for one that begins a conversation. */
  readonly threadId: number | undefined;
  /** As it was typed, for one that begins a conversation. */
  readonly subject: string;
  /** Empty where only a conversation is closed or opened again. */
  readonly words: string;
  /** It waits for nothing but the line. Otherwise the shopper has to look after it. */
  readonly goesOn: boolean;
}

const outboxes = new WeakMap<Account, MessageOutbox>();

/**
 * All conversations of this phone. While a page shows one, that brings to its end what is sent there; when the page has
 * gone, or the application was closed, it is done here. What is on its way passes from one to the other by the phone's
 * record: whoever takes it up asks the shop first.
 */
export class MessageOutbox extends ChangeNotifier {
  readonly store: MessageStore;
  readonly gateway: MessageGateway;
  private readonly _auth: Account;
  private readonly _recovery: Surroundings['recovery'];
  private readonly _clock: Clock;
  private readonly _unsettled: UnsettledWrites;
  private readonly _shown = new Set<MessageThreadController>();
  /** Those that no page shows, each with the way to end it. */
  private readonly _unseen = new Map<MessageThreadController, () => void>();

  constructor(
    { auth, platform, recovery }: Surroundings,
    {
      gateway = new AuthMessageGateway(auth),
      clock = systemClock,
    }: { gateway?: MessageGateway; clock?: Clock } = {},
  ) {
    super();
    this._auth = auth;
    this._recovery = recovery;
    this._clock = clock;
    this._unsettled = UnsettledWrites.of(platform.preferences);
    this.gateway = gateway;
    this.store = new MessageStore(platform.secureStore, this._unsettled);
    auth.addListener(() => this.look());
    this._unsettled.addListener(() => this.look());
  }

  /** The one of the application. */
  static of(hub: Surroundings): MessageOutbox {
    const outbox = outboxes.get(hub.auth) ?? new MessageOutbox(hub);
    outboxes.set(hub.auth, outbox);
    return outbox;
  }

  /** What is on its way, or was refused, while no page shows it. */
  get messages(): readonly WaitingMessage[] {
    const waiting = [...this._unseen.keys()].filter(({ active, isWaiting }) => active && isWaiting);
    return waiting.map((thread) => {
      const { threadId, subject, pending, body, isCutOff: goesOn } = thread;
      return { thread, threadId, subject, words: wordsOf(pending) || body, goesOn };
    });
  }

  /** A conversation, or the form of a new one, for a page that is about to open. */
  thread(threadId?: number): MessageThreadController {
    return new MessageThreadController(this.gateway, this.store, threadId, { clock: this._clock });
  }

  /** From now on a page looks after it. */
  enter(thread: MessageThreadController): void {
    this._shown.add(thread);
    this.look();
  }

  /** The page has gone. */
  leave(thread: MessageThreadController): void {
    this._shown.delete(thread);
    this.look();
  }

  /** Takes up what waits and is shown nowhere, and lets go of the rest. */
  look(): void {
    const isShown = (scope: string) => [...this._shown].some((page) => page.looksAfter(scope));
    for (const [thread, end] of this._unseen) if (!thread.active || isShown(thread.scope)) end();
    const { accountId, hasAccount, mergeNeedsRecovery } = this._auth;
    if (!hasAccount || mergeNeedsRecovery) return; // until accounts are merged nothing is sent
    for (const scope of this._unsettled.namesOf(accountId, 'message')) {
      const threads = [...this._shown, ...this._unseen.keys()];
      if (!threads.some((thread) => thread.looksAfter(scope))) void this._takeUp(scope);
    }
  }

  private async _takeUp(scope: string): Promise<void> {
    const id = scope === 'new' ? undefined : intValue(scope.slice('thread-'.length));
    const { gateway, store, _clock: clock } = this;
    const thread = new MessageThreadController(gateway, store, id, { clock, isUnseen: true });
    let stopHealing = () => {};
    this._unseen.set(thread, () => {
      stopHealing();
      thread.dispose();
      this._unseen.delete(thread);
      this.notifyListeners();
    });
    const isRead = await thread.restore();
    if (!thread.active) return;
    if (isRead && !thread.isWaiting) {
      await this._unsettled.remove({ owner: thread.owner, kind: 'message', name: scope });
    }
    const look = () => {
      if (thread.isWaiting) this.notifyListeners();
      else this._unseen.get(thread)?.();
    };
    thread.addListener(look);
    stopHealing = this._recovery.keep(thread);
    look();
  }
}
