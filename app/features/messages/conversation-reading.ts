import { FormatError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { NotStored } from '../../data/not-stored.ts';
import { hasStatus, isPassing } from '../../data/shop-failures.ts';
import { ShopReading } from '../../data/shop-reading.ts';
import { MessagePages } from './message-pages.ts';
import type { ScopedMessages } from './scoped-messages.ts';
import { SupportMessage } from './support-message.ts';
import { Ticket } from './ticket.ts';

interface ConversationParts {
  /** None for a conversation that has yet to begin: only its form is read. */
  readonly threadId: () => number | undefined;
  readonly takeSchema: (schema: JsonObject) => void;
  /** Writes down what was read. */
  readonly save: () => Promise<void>;
}

interface Answer {
  readonly schema: JsonObject;
  readonly newest: JsonObject | undefined;
}

/** Reads one conversation from the shop: its ticket, and its messages with cursor pagination. */
export class ConversationReading extends ShopReading<Answer> {
  /** None until it is known. */
  ticket: Ticket | undefined;
  pages = new MessagePages();
  /** The shop could not be asked last time. */
  offline = false;
  loadingOlder = false;
  /** What the support has said last while the conversation was open. */
  answers: readonly SupportMessage[] = [];
  private readonly _thread: Pick<ScopedMessages, 'gateway' | 'active' | 'message'>;
  private readonly _parts: ConversationParts;
  /** The shopper wanted to see older messages, which could not be read. */
  private _lacksOlder = false;
  /** The shop has told how the conversation stands, which counts more than what the phone remembers. */
  private _isTold = false;
  private _saved: Promise<void> = Promise.resolve();

  constructor(thread: ConversationReading['_thread'], parts: ConversationParts) {
    super();
    this._thread = thread;
    this._parts = parts;
  }

  override get isCutOff(): boolean {
    return super.isCutOff || this._lacksOlder;
  }

  /** Takes up what the phone remembers. */
  restore({ ticket, messages }: JsonObject): void {
    if (this._isTold) return;
    this.ticket = Ticket.resolve(ticket);
    this.pages = new MessagePages(SupportMessage.listOf(messages));
  }

  /** The shop has told by the way how the conversation stands. */
  learn(ticket: Ticket | undefined): void {
    this.ticket = ticket;
    this._isTold = true;
  }

  /** Ends when the phone remembers it, too. */
  override async load(): Promise<void> {
    await super.load();
    await this._saved;
  }

  /** Brings older messages, too, if they could not be read. */
  override async renew(): Promise<void> {
    await super.renew();
    await this._saved;
    if (this._lacksOlder) await this.loadOlder();
  }

  /** Reads the messages before those that are there. */
  async loadOlder(): Promise<void> {
    const { pages, _thread: thread } = this;
    const { olderCursor: cursor } = pages;
    const id = this._parts.threadId();
    if (!thread.active || this.loading || this.loadingOlder || !pages.hasOlder) return;
    if (id === undefined || cursor === undefined) return;
    // Another page may have to come first meanwhile.
    const isStale = () => !thread.active || this.pages !== pages || pages.olderCursor !== cursor;
    this.loadingOlder = true;
    this._lacksOlder = false;
    this.notifyListeners();
    try {
      const reply = await thread.gateway.request('GET', `/account/messages/${id}?before_id=${cursor}`);
      if (!isStale()) {
        this._learnFrom(reply);
        pages.takeOlder(reply);
        await this._save();
      }
    } catch (error) {
      if (!isStale()) {
        this._lacksOlder = isPassing(error);
        this.fail(thread.message(error));
      }
    }
    this.loadingOlder = false;
    this.notifyListeners();
  }

  protected get isWanted(): boolean {
    return this._thread.active;
  }

  protected async ask(): Promise<Answer> {
    const { gateway, active } = this._thread;
    const schema = await gateway.request('GET', '/account/messages/schema');
    const id = this._parts.threadId();
    const newest =
      id === undefined || !active ? undefined : await gateway.request('GET', `/account/messages/${id}`);
    return { schema, newest };
  }

  protected take({ schema, newest }: Answer): void {
    this._parts.takeSchema(schema);
    if (newest) this._takeNewest(newest);
    this.offline = false;
    void this._save();
  }

  protected override miss(error: unknown): void {
    this.offline = true;
    if (!hasStatus(error, 403, 404) || this._parts.threadId() === undefined) return;
    this.learn(undefined);
    this.pages = new MessagePages();
    void this._save();
  }

  protected explain(error: unknown): string {
    return this._thread.message(error);
  }

  private _takeNewest(reply: JsonObject): void {
    const wasOpen = this._isTold;
    const last = this.pages.messages.at(-1)?.id ?? 0;
    this._learnFrom(reply);
    this.pages.takeNewest(reply);
    const answers = this.pages.messages.filter(({ id, isMine }) => id > last && !isMine);
    if (wasOpen && answers.length > 0) this.answers = answers;
  }

  private _learnFrom(reply: JsonObject): void {
    const ticket = Ticket.resolve(reply.ticket);
    if (ticket?.id !== this._parts.threadId()) throw new FormatError('Wrong ticket response');
    this.learn(ticket);
  }

  /** What was read is shown all the same when the phone can't remember it. */
  private _save(): Promise<void> {
    this._saved = this._parts.save().catch((error: unknown) => {
      if (this.isWanted) this.fail(new NotStored(error).message);
    });
    return this._saved;
  }
}
