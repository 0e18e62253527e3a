/*
 * Lets the shoppers of one phone write to the support through a MessageThreadController, while the
 * shop closes conversations and answers. Each page gets a WatchedGateway, which enters a text in
 * the shared MessageBook before the request goes out. The book tells messages apart by text alone,
 * so _write numbers them. At the end settle goes through an account's conversations and sends on
 * what still waits, since the book takes a text that never arrived for lost.
 */
import type { JsonObject } from '../../app/base/json.ts';
import { AuthMessageGateway } from '../../app/features/messages/message-gateway.ts';
import { MessageStore } from '../../app/features/messages/message-store.ts';
import { MessageThreadController } from '../../app/features/messages/message-thread-controller.ts';
import type { AuthController } from '../../app/features/sign-in/auth-controller.ts';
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
    // Noted before the request, so a message whose answer never comes is in the book as well.
    // Sending it again sets the same key and does not count twice.
    if (typeof body?.body === 'string') this._book.sent(this.accountId, body.body);
    return super.request(method, path, body);
  }
}

/**
 * Two shoppers of one phone write to the support, leave the page and close the application, and the staff closes
 * conversations. In the end each looks after what has no answer yet, and sends it again where she is asked to: then every
 * message must have arrived once.
 */
export class MessageHistory extends PhoneHistory {
  protected readonly book: MessageBook;
  /** The page, while it is open. */
  private _thread: MessageThreadController | undefined;
  private _texts = 0;

  constructor(options: OrderHistoryOptions) {
    super(options);
    this.book = new MessageBook(this.gate.shop, this.accounts);
  }

  protected begin(): void {
    // Dropped without the flush that leave does.
    this._thread = undefined;
  }

  protected acts(): readonly Act[] {
    const { _thread: thread } = this;
    const isIn = this.shopper.auth.hasAccount;
    const mayWrite = thread?.ready === true && thread.editable && !thread.closed;
    return [
      [isIn && !thread ? 20 : 0, 'opens a conversation', () => this._open(this._anyConversation())],
      [mayWrite && thread?.body === '' ? 20 : 0, 'writes', () => this._write()],
      [mayWrite && thread?.body !== '' ? 20 : 0, 'sends', () => thread?.send()],
      [thread?.locked ? 8 : 0, 'asks what has become of it', () => thread?.recover()],
      [thread?.locked ? 8 : 0, 'sends it again', () => thread?.retry()],
      [thread?.isCutOff ? 12 : 0, 'has the line back', () => thread?.heal()],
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
    // One more than there are: with two known conversations, index 2 finds nothing, and undefined
    // opens a new one.
    return known[this.chance.below(known.length + 1)];
  }

  private _open(id: number | undefined): void {
    const { auth } = this.shopper;
    const { secureStore, life } = this.phone;
    const gateway = new WatchedGateway(auth, this.book);
    this._thread = new MessageThreadController(gateway, new MessageStore(secureStore), id, {
      clock: life.clock,
    });
    void this._thread.initialize();
  }

  private _write(): void {
    const text = `message ${++this._texts}`;
    // Only a conversation that does not exist yet gets a subject.
    if (this._thread?.threadId === undefined) this._thread?.edit('subject', `about ${text}`);
    this._thread?.edit('body', text);
  }

  private _serve(act: { answer?: string; status?: string }): void {
    const { _thread: thread } = this;
    // Without an open page, or before the new conversation has its number, the shop does nothing.
    if (thread?.threadId !== undefined) this.gate.shop.support.serve(thread.threadId, act);
  }

  protected leave(): void {
    const { _thread: thread } = this;
    // The flush has to start before the page is disposed of. Nobody waits for it, so its failure
    // is caught here and does not surface as an unhandled rejection.
    thread?.flush().catch(() => undefined);
    thread?.dispose();
    this._thread = undefined;
  }

  protected async settle(account: number): Promise<boolean> {
    // The new conversation comes first, as an unsent text may wait there too. The list is read
    // once, before the loop, so a conversation that this first step creates is not visited again.
    for (const id of [undefined, ...this.book.conversations(account)]) {
      this._open(id);
      if (!(await this._settleThread())) return false;
      this.leave();
      await this.world.pass(1000);
    }
    return true;
  }

  /** True when nothing waits any more in the open conversation. */
  private async _settleThread(): Promise<boolean> {
    for (let tries = 10; tries > 0; tries--) {
      // Time passes first, so that the page can load; a page that is not ready or still refreshing
      // uses up one of the ten tries.
      await this.world.pass(60_000);
      const { _thread: thread } = this;
      if (!thread?.ready || thread.refreshing) continue;
      this.tell(this.standing);
      // Asked before the body is looked at: a message without an answer must not pass for settled
      // because the line is empty.
      if (thread.locked) void thread.recover().then(() => thread.retry());
      else if (thread.body === '') return true;
      else if (thread.closed) void thread.setClosed(false);
      else void thread.send().then(() => thread.refresh());
    }
    return false;
  }

  protected get standing(): string {
    const { scope, busy, locked, closed, body, error } = this._thread ?? {};
    // Here "open" stands for a message whose outcome is not known, not for the conversation, so
    // "open" and "closed" can appear together.
    return `(${[scope, busy && 'busy', locked && 'open', closed && 'closed', body, error].filter(Boolean).join(', ')})`;
  }
}
