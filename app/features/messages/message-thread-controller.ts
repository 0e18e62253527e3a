import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import {
  intValue,
  isJsonObject,
  type JsonObject,
  type JsonValue,
  objectList,
  objectMap,
  parseObject,
  textForm,
} from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';
import { requestUuid } from '../../base/uuid.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { neverArrived } from '../../data/session/never-arrived.ts';
import type { MessageGateway } from './message-gateway.ts';
import { idOf, MessagePages } from './message-pages.ts';
import { MessageSchema } from './message-schema.ts';
import type { MessageStore } from './message-store.ts';
import { ScopedMessages } from './scoped-messages.ts';

type OperationKind = 'create' | 'reply' | 'close' | 'reopen';

/** How many messages the phone remembers of a conversation. */
const remembered = 80;
const saveDelayMs = 300;
const endpointShape = /^\/account\/messages(?:\/[1-9][0-9]*\/(?:messages|close|reopen))?$/;

/**
 * One conversation with the support, or the form that begins a new one. What is written is recorded on the phone
 * before it is sent. Without an answer it stays there under its id: the shop is asked what has become of it, or gets
 * the very same again, so that no message arrives twice.
 */
export class MessageThreadController extends ScopedMessages {
  /** None for a conversation that has yet to begin. */
  threadId: number | undefined;
  ticket: JsonObject = {};
  draft: Readonly<JsonObject> = {};
  /** What was sent, or was to be sent, and has no answer yet; empty when there is nothing like that. */
  pending: Readonly<JsonObject> = {};
  /** The shop has never heard of it: the way on is to send it again. */
  neverArrived = false;
  fieldErrors: Readonly<Record<string, string>> = {};
  /** What the phone remembers has been looked up. */
  ready = false;
  refreshing = false;
  busy = false;
  loadingOlder = false;
  /** Rises with every refresh: older answers no longer count. */
  generation = 0;

  private readonly _clock: Clock;
  /** What is pending is on its way for the first time. */
  private _isFirstRequest = false;
  private _saveTimer: Timer | undefined;
  /** The shop is being asked how the conversation stands, whether or not that is shown. */
  private _isReading = false;
  /** The shopper wanted to see older messages, which could not be read. */
  private _lacksOlder = false;
  /** Until then nothing may be written over the phone's record: it could hold a message on its way. */
  private _recordRead = false;
  /** The shop has told how the conversation stands, which counts more than what the phone remembers. */
  private _told = false;
  private _pages = new MessagePages();
  /** Fields that hold what the schema has put there. */
  private readonly _untouched = new Set<string>();

  constructor(
    gateway: MessageGateway,
    store: MessageStore,
    threadId?: number,
    { clock = systemClock }: { clock?: Clock } = {},
  ) {
    super(gateway, store);
    this.threadId = threadId;
    this._clock = clock;
  }

  get scope(): string {
    return this.threadId === undefined ? 'new' : `thread-${this.threadId}`;
  }

  get locked(): boolean {
    return Object.keys(this.pending).length > 0;
  }

  /** What has become of a message is for the shopper to find out: there was no answer, or one that leaves it open. */
  get isUnsettled(): boolean {
    return this.locked && !this._isFirstRequest;
  }

  get editable(): boolean {
    return this.active && !this.locked && !this.busy;
  }

  get closed(): boolean {
    return this.ticket.status === 'closed';
  }

  /** The oldest first. */
  get messages(): readonly JsonObject[] {
    return this._pages.messages;
  }

  /** The messages from the newest back to where the next older page belongs: between them none is missing. */
  get connectedMessages(): readonly JsonObject[] {
    return this._pages.connected;
  }

  get hasOlder(): boolean {
    return this._pages.hasOlder;
  }

  get olderCursor(): number | undefined {
    return this._pages.olderCursor;
  }

  get subject(): string {
    return textForm(this.draft.subject);
  }

  get body(): string {
    return textForm(this.draft.body);
  }

  async initialize(): Promise<void> {
    if (!this.active) return;
    try {
      const record = await this.store.read(this.owner, this.scope);
      if (!this.active) return;
      this._takeRecord(record);
      this._putDefaults();
    } catch (error) {
      if (!this.active) return;
      this._recordRead ||= error instanceof FormatError;
      this.error = this.message(error);
    }
    this.ready = true;
    this.changed();
    await this.refresh();
  }

  /** Asks the shop how the conversation stands. `quietly` shows nothing of it until it has worked. */
  async refresh({ quietly = false } = {}): Promise<void> {
    if (!this.active) return;
    const generation = ++this.generation;
    const isStale = () => !this.active || generation !== this.generation;
    this._isReading = true;
    if (!quietly) {
      this.refreshing = true;
      this.succeeded();
      this.changed();
    }
    const { error: shown } = this;
    try {
      await this._readShop(isStale);
      if (!isStale() && !this.locked) {
        this.isCutOff = false;
        // What went wrong meanwhile is news.
        if (this.error === shown) this.error = undefined;
      }
    } catch (error) {
      if (!isStale()) await this._refreshFailed(error);
    }
    if (isStale()) return;
    this._isReading = false;
    this.refreshing = false;
    this.changed();
  }

  /** A message that the shop may not have goes first: under its id it counts once. */
  async heal(): Promise<void> {
    if (this._maySettle()) {
      await this._settle(
        () => this._findOrSend(),
        (error) => this._sendingFailed(error),
        { quietly: true },
      );
    }
    await this.refresh({ quietly: true });
    if (this._lacksOlder) await this.loadOlder();
  }

  /** Reads the messages before those that are there. */
  async loadOlder(): Promise<void> {
    const { threadId, olderCursor: cursor, generation } = this;
    if (!this.active || this._isReading || this.loadingOlder || !this.hasOlder) return;
    if (threadId === undefined || cursor === undefined) return;
    const isStale = () => !this.active || generation !== this.generation;
    this.loadingOlder = true;
    this._lacksOlder = false;
    this.changed();
    try {
      const reply = await this.gateway.request('GET', `/account/messages/${threadId}?before_id=${cursor}`);
      if (!isStale()) {
        this._merge(reply, false);
        await this.flush();
      }
    } catch (error) {
      if (!isStale()) {
        this._lacksOlder = true;
        this.failed(error);
      }
    }
    this.loadingOlder = false;
    this.changed();
  }

  edit(key: string, value: JsonValue): void {
    if (!this.editable) return;
    this.draft = { ...this.draft, [key]: value };
    this._untouched.delete(key);
    this.fieldErrors = without(this.fieldErrors, key);
    this.error = undefined;
    this._saveTimer?.cancel();
    this._saveTimer = this._clock.after(saveDelayMs, () => void this._saveDraft());
    this.changed();
  }

  /** Finds what the shopper has to mend before the message can go; true when there is nothing. */
  validate(): boolean {
    const { schema, threadId, draft } = this;
    const errors: Record<string, string> = {};
    if (this.body.trim() === '') errors.body = 'متن پیام را بنویسید.';
    if (threadId === undefined && this.subject.trim() === '') errors.subject = 'موضوع پیام را بنویسید.';
    for (const field of schema.fields) {
      // Attachments have no field here, so nobody could mend them.
      const isAsked = threadId === undefined ? field.key !== 'attachments' : field.key === 'body';
      const error = isAsked ? field.validate(draft[field.key]) : undefined;
      if (error !== undefined) errors[field.key] = error;
    }
    this.fieldErrors = errors;
    this.changed();
    return Object.keys(errors).length === 0;
  }

  /** Sends what stands in the draft. True when the shop has it. */
  async send(): Promise<boolean> {
    const { threadId, schema, draft } = this;
    if (!this.editable || this.closed || (threadId === undefined && !schema.canCreate)) return false;
    if (!this.validate()) return false;
    const payload: JsonObject = { body: this.body.trim(), attachments: [] };
    if (threadId !== undefined)
      return this._begin(`/account/messages/${threadId}/messages`, payload, 'reply');
    payload.subject = this.subject.trim();
    for (const { key } of schema.fields) {
      const value = draft[key];
      if (!Object.hasOwn(payload, key) && value !== undefined) payload[key] = value;
    }
    return this._begin('/account/messages', payload, 'create');
  }

  async setClosed(close: boolean): Promise<boolean> {
    if (!this.editable || this.threadId === undefined) return false;
    const kind = close ? 'close' : 'reopen';
    return this._begin(`/account/messages/${this.threadId}/${kind}`, {}, kind);
  }

  /** Sends what is pending, under its id: the shop takes it once, however often it comes. */
  async retry(): Promise<boolean> {
    if (!this._maySettle()) return false;
    const send = this._sender;
    if (send) return this._settle(send, (error) => this._sendingFailed(error));
    this.error = 'اطلاعات پیام در انتظار ارسال معتبر نیست.';
    this.changed();
    return false;
  }

  /** Asks the shop what has become of what is pending. */
  async recover(): Promise<boolean> {
    return this._maySettle() && this._settle(() => this._find(), this._pendingFailed);
  }

  /** Stores everything that the phone remembers of the conversation. */
  async flush(): Promise<void> {
    this._saveTimer?.cancel();
    if (this.owner < 1) return;
    if (!this._recordRead) await this._catchUp();
    const { ticket, connectedMessages, draft, pending, schema } = this;
    await this.store.write(this.owner, this.scope, {
      ticket,
      messages: connectedMessages.slice(-remembered),
      draft: without(draft, ...this._untouched),
      pending: { ...pending },
      schema: schema.json,
    });
  }

  override dispose(): void {
    this._saveTimer?.cancel();
    super.dispose();
  }

  // What the phone remembers

  private _takeRecord(record: JsonObject): void {
    if (this._recordRead) return;
    this._recordRead = true;
    if (!this._told) {
      this.ticket = objectMap(record.ticket);
      this._pages = new MessagePages(objectList(record.messages));
    }
    if (Object.keys(this.schema.json).length === 0) this.schema = new MessageSchema(objectMap(record.schema));
    // What was typed meanwhile is newer.
    const typed = without(this.draft, ...this._untouched);
    const stored = objectMap(record.draft);
    this.draft = { ...this.draft, ...stored, ...typed };
    for (const key of Object.keys(stored)) this._untouched.delete(key);
    const pending = objectMap(record.pending);
    if (Object.keys(pending).length > 0) this.pending = pending;
  }

  /** The record could not be read before: what it holds must not be lost when it is written now. */
  private async _catchUp(): Promise<void> {
    try {
      this._takeRecord(await this.store.read(this.owner, this.scope));
      this.changed();
    } catch (error) {
      if (!(error instanceof FormatError)) throw error;
      this._recordRead = true;
    }
  }

  private async _saveDraft(): Promise<void> {
    try {
      await this.flush();
    } catch {
      if (!this.active) return;
      this.error = 'ذخیره پیش‌نویس انجام نشد. دوباره تلاش کنید.';
      this.changed();
    }
  }

  private _putDefaults(): void {
    const draft = without(this.draft, ...this._untouched);
    this._untouched.clear();
    for (const { key, default: value } of this.schema.fields) {
      if (value === undefined || draft[key] !== undefined) continue;
      draft[key] = value;
      this._untouched.add(key);
    }
    this.draft = draft;
  }

  // What the shop tells

  private async _readShop(isStale: () => boolean): Promise<void> {
    const schema = await this.gateway.request('GET', '/account/messages/schema');
    if (isStale()) return;
    this.schema = new MessageSchema(schema);
    this._putDefaults();
    if (this.threadId !== undefined) {
      const reply = await this.gateway.request('GET', `/account/messages/${this.threadId}`);
      if (isStale()) return;
      this._merge(reply, true);
    }
    this.offline = false;
    await this.flush();
  }

  private async _refreshFailed(error: unknown): Promise<void> {
    this.offline = true;
    this.failed(error);
    const isGone = error instanceof AuthFailure && [403, 404].includes(error.status);
    if (!isGone || this.threadId === undefined) return;
    this._told = true;
    this.ticket = {};
    this._pages = new MessagePages();
    // A record that can't be written now is emptied by the next refresh.
    await this.flush().catch(() => undefined);
  }

  private _merge(reply: JsonObject, isNewest: boolean): void {
    const ticket = objectMap(reply.ticket);
    if (intValue(ticket.id) !== this.threadId) throw new FormatError('Wrong ticket response');
    this.ticket = ticket;
    this._told = true;
    if (isNewest) this._pages.takeNewest(reply);
    else this._pages.takeOlder(reply);
  }

  // Writing

  /** Nothing leaves the phone before the phone would remember it. */
  private async _begin(endpoint: string, content: JsonObject, kind: OperationKind): Promise<boolean> {
    const id = requestUuid();
    const payload = parseObject(JSON.stringify({ ...content, operation_id: id }));
    this.pending = { operation_id: id, endpoint, kind, payload, state: 'pending' };
    this.neverArrived = false;
    this._isFirstRequest = true;
    this.busy = true;
    this.changed();
    let isStored = true;
    await this.flush().catch(() => {
      isStored = false;
    });
    this.busy = false;
    // Otherwise the phone has remembered another one, which comes first.
    const isMine = this.pending.operation_id === id;
    if (isStored && isMine && this.active) return this.retry();
    if (!isStored) {
      if (isMine) this.pending = {};
      this.error = 'ذخیره پیام انجام نشد. دوباره تلاش کنید.';
    }
    this._isFirstRequest = false;
    this.changed();
    return false;
  }

  /** Sends what is pending as it was recorded; nothing when the record leads elsewhere. */
  private get _sender(): (() => Promise<JsonObject>) | undefined {
    const { endpoint, operation_id: id } = this.pending;
    const payload = objectMap(this.pending.payload);
    if (typeof endpoint !== 'string' || !endpointShape.test(endpoint) || payload.operation_id !== id)
      return undefined;
    return () => this.gateway.request('POST', endpoint, payload);
  }

  private _find(): Promise<JsonObject> {
    const id = encodeURIComponent(textForm(this.pending.operation_id));
    return this.gateway.request('GET', `/account/messages/operations/${id}`);
  }

  private async _findOrSend(): Promise<JsonObject> {
    const send = this._sender;
    return this._find().catch((error: unknown) => {
      if (neverArrived(error) && send) return send();
      throw error;
    });
  }

  private readonly _pendingFailed = (error: unknown): void => {
    // What is pending is shown with how it stands.
    if (neverArrived(error)) this.neverArrived = true;
    else this.failed(error);
  };

  private _maySettle(): boolean {
    if (this.busy) this.changed(); // also what goes on quietly, now that the shopper asks for it
    return this.active && !this.busy && this.locked;
  }

  private async _settle(
    ask: () => Promise<JsonObject>,
    onFailure: (error: unknown) => void | Promise<void>,
    { quietly = false } = {},
  ): Promise<boolean> {
    this.busy = true;
    if (!quietly) {
      this.succeeded();
      this.changed();
    }
    let isAccepted = false;
    try {
      const receipt = await ask();
      if (this.active) isAccepted = await this._result(receipt);
    } catch (error) {
      if (this.active) await onFailure(error);
    }
    this._isFirstRequest = false;
    this.busy = false;
    this.changed();
    return isAccepted;
  }

  private async _sendingFailed(error: unknown): Promise<void> {
    if (error instanceof AuthFailure) {
      const { operation_status: status, operation_id: id } = error.body;
      // What is wrong with the refusal itself is told by the failure.
      if (status === 'rejected' && id === this.pending.operation_id)
        await this._result(error.body).catch(() => undefined);
    }
    if (!this.active) return;
    this.neverArrived = false;
    this.failed(error);
    try {
      await this.flush();
    } catch {
      this.error = 'پیام محفوظ است، اما ذخیره آخرین وضعیت انجام نشد. نتیجه را دوباره بررسی کنید.';
    }
  }

  /** Takes over what the shop has decided. */
  private async _result(receipt: JsonObject): Promise<boolean> {
    if (receipt.operation_id !== this.pending.operation_id) throw new FormatError('Wrong support operation');
    this.neverArrived = false;
    switch (receipt.operation_status) {
      case 'accepted':
        await this._accept(receipt);
        return true;
      case 'rejected':
        this._refuse(receipt);
        break;
      default:
        this.error = 'نتیجه ارسال هنوز در حال بررسی است.';
        this.isCutOff = true;
    }
    await this.flush();
    return false;
  }

  private _refuse({ message, issues }: JsonObject): void {
    this.pending = {};
    this.error = plainText(message) || 'پیام ثبت نشد. اطلاعات را بررسی کنید.';
    const errors = { ...this.fieldErrors };
    for (const issue of objectList(issues)) {
      if (typeof issue.field === 'string') errors[issue.field] = plainText(issue.message);
    }
    this.fieldErrors = errors;
  }

  private async _accept(receipt: JsonObject): Promise<void> {
    const { kind } = this.pending;
    const ticket = isJsonObject(receipt.ticket) ? receipt.ticket : {};
    const message = isJsonObject(receipt.message) ? receipt.message : {};
    const ticketId = intValue(ticket.id);
    const isCanonical =
      kind === 'create' ? ticketId > 0 : kind === 'reply' ? idOf(message) > 0 : ticketId === this.threadId;
    if (!isCanonical) throw new FormatError('Missing canonical support receipt');
    const hasTicket = Object.keys(ticket).length > 0;
    if (kind !== 'create' && hasTicket && ticketId !== this.threadId)
      throw new FormatError('Wrong support receipt ticket');

    const { scope } = this;
    if (hasTicket) {
      this.ticket = ticket;
      this.threadId = ticketId;
    }
    if (idOf(message) > 0) this._pages.put([message]);
    if (kind === 'create' || kind === 'reply') {
      this.draft = {};
      this._untouched.clear();
    }
    this.pending = {};
    this.succeeded();
    const isBegun = scope !== this.scope;
    if (isBegun) {
      // Whoever found the conversation in the list may have written there already.
      this._recordRead = false;
      this._told = true;
    }
    await this.flush();
    if (isBegun) await this.store.write(this.owner, scope, {});
    this.changed();
  }
}

function without<T>(members: Readonly<Record<string, T>>, ...keys: readonly string[]): Record<string, T> {
  return Object.fromEntries(Object.entries(members).filter(([key]) => !keys.includes(key)));
}
