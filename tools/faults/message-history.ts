import type { JsonObject } from '../../app/base/json.ts';
import { AuthMessageGateway } from '../../app/features/messages/message-gateway.ts';
import { MessageOutbox } from '../../app/features/messages/message-outbox.ts';
import type { MessageThreadController } from '../../app/features/messages/message-thread-controller.ts';
import type { AuthController } from '../../app/features/sign-in/auth-controller.ts';
import type { Preferences, SecureStore } from '../../app/platform/platform.ts';
import { MessageBook } from './message-book.ts';
import type { OrderHistoryOptions } from './order-history.ts';
import { type Act, PhoneHistory } from './phone-history.ts';

/** Writes down what leaves the phone. */
class WatchedGateway extends AuthMessageGateway {
  private readonly _book: MessageBook;

  constructor(auth: AuthController, book: MessageBook) {
    super(auth);
    this._book = book;
  }

  override request(method: string, path: string, body?: JsonObject): Promise<JsonObject> {
    if (typeof body?.body === 'string') this._book.sent(this.accountId, body.body);
    return super.request(method, path, body);
  }
}

/** The application's plain settings: they are there before it starts, and are as safe as what is secret. */
class KeptSettings implements Pick<Preferences, 'getStringList' | 'setStringList'> {
  readonly loaded: Promise<void>;
  private readonly _store: SecureStore;
  private _list: readonly string[] = [];

  constructor(store: SecureStore) {
    this._store = store;
    this.loaded = this._load();
  }

  getStringList(): readonly string[] {
    return this._list;
  }

  async setStringList(_: string, list: readonly string[]): Promise<boolean> {
    this._list = list;
    return this._store.write('settings', JSON.stringify(list)).then(
      () => true,
      () => false,
    );
  }

  private async _load(): Promise<void> {
    this._list = JSON.parse((await this._store.read('settings')) ?? '[]');
  }
}

interface Healing {
  readonly isCutOff: boolean;
  heal(): Promise<unknown>;
}

/**
 * Two shoppers of one phone write to the support, leave the page and close the application, and the staff closes
 * conversations. In the end every message must have arrived once, whether or not its page was opened again.
 */
export class MessageHistory extends PhoneHistory {
  protected readonly book: MessageBook;
  /** None until the application is there. */
  private _outbox: MessageOutbox | undefined;
  private readonly _healing = new Set<Healing>();
  /** The page, while it is open. */
  private _thread: MessageThreadController | undefined;
  private _texts = 0;

  constructor(options: OrderHistoryOptions) {
    super(options);
    this.book = new MessageBook(this.gate.shop, this.accounts);
  }

  protected begin(): void {
    this._thread = undefined;
    this._outbox = undefined;
    this._healing.clear();
    void this._openOutbox();
  }

  private async _openOutbox(): Promise<void> {
    const { auth } = this.shopper;
    const { secureStore, life } = this.phone;
    const preferences = new KeptSettings(secureStore);
    await preferences.loaded;
    const keep = (data: Healing) => {
      this._healing.add(data);
      return () => void this._healing.delete(data);
    };
    const platform = { secureStore, preferences: preferences as unknown as Preferences };
    const gateway = new WatchedGateway(auth, this.book);
    this._outbox = new MessageOutbox({ auth, platform, recovery: { keep } }, { gateway, clock: life.clock });
    this._outbox.look();
  }

  /** The line is there again, perhaps: whatever was cut off tries. */
  private _heal(): void {
    for (const data of [...this._healing, this._thread]) if (data?.isCutOff) void data.heal();
  }

  protected acts(): readonly Act[] {
    const { _thread: thread } = this;
    const isIn = this.shopper.auth.hasAccount && this._outbox !== undefined;
    const mayWrite = thread?.ready === true && thread.editable && !thread.closed;
    return [
      [isIn && !thread ? 20 : 0, 'opens a conversation', () => this._open(this._anyConversation())],
      [mayWrite && thread?.body === '' ? 20 : 0, 'writes', () => this._write()],
      [mayWrite && thread?.body !== '' ? 20 : 0, 'sends', () => thread?.send()],
      [thread?.locked ? 8 : 0, 'asks what has become of it', () => thread?.recover()],
      [thread?.locked ? 8 : 0, 'sends it again', () => thread?.retry()],
      [thread?.isCutOff || this._healing.size > 0 ? 12 : 0, 'has the line back', () => this._heal()],
      [thread?.closed ? 8 : 0, 'goes on', () => thread?.setClosed(false)],
      [thread ? 3 : 0, 'looks for answers', () => thread?.refresh()],
      [thread?.locked ? 8 : 0, 'does not wait for the answer', () => this.leave()],
      [thread ? 3 : 0, 'leaves the conversation', () => this.leave()],
      [1, 'finds a conversation closed', () => this._serve({ status: 'closed' })],
      [1, 'gets an answer', () => this._serve({ answer: 'answer' })],
    ];
  }

  private _anyConversation(): number | undefined {
    const known = this.book.conversations(this.shopper.auth.accountId);
    return known[this.chance.below(known.length + 1)];
  }

  private _open(id: number | undefined): void {
    const thread = this._outbox?.thread(id);
    if (!thread) return;
    this._thread = thread;
    this._outbox?.enter(thread);
    void thread.initialize();
  }

  private _write(): void {
    const text = `message ${++this._texts}`;
    if (this._thread?.threadId === undefined) this._thread?.edit('subject', `about ${text}`);
    this._thread?.edit('body', text);
  }

  private _serve(act: { answer?: string; status?: string }): void {
    const { _thread: thread } = this;
    if (thread?.threadId !== undefined) this.gate.shop.support.serve(thread.threadId, act);
  }

  protected leave(): void {
    const { _thread: thread } = this;
    thread?.flush().catch(() => undefined);
    if (thread) this._outbox?.leave(thread);
    thread?.dispose();
    this._thread = undefined;
  }

  protected async settle(account: number): Promise<boolean> {
    // Without any page.
    for (let tries = 10; tries > 0 && this._outbox?.messages.some(({ goesOn }) => goesOn); tries--) {
      this._heal();
      await this.world.pass(60_000);
    }
    for (const id of [undefined, ...this.book.conversations(account)]) {
      this._open(id);
      if (!(await this._settleThread())) return false;
      this.leave();
      await this.world.pass(1000);
    }
    return true;
  }

  /** True when nothing waits any more in the open conversation. What was sent there has arrived without it. */
  private async _settleThread(): Promise<boolean> {
    for (let tries = 10; tries > 0; tries--) {
      await this.world.pass(60_000);
      const { _thread: thread } = this;
      if (!thread?.ready || thread.refreshing) continue;
      this.tell(this.standing);
      if (thread.locked && tries === 10) return false;
      if (thread.locked) void thread.recover().then(() => thread.retry());
      else if (thread.body === '') return true;
      else if (thread.closed) void thread.setClosed(false);
      else void thread.send().then(() => thread.refresh());
    }
    return false;
  }

  protected get standing(): string {
    const { scope, busy, locked, closed, body, error } = this._thread ?? {};
    return `(${[scope, busy && 'busy', locked && 'open', closed && 'closed', body, error].filter(Boolean).join(', ')})`;
  }
}
