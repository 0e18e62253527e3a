import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import { type JsonObject, type JsonValue, objectList, objectMap } from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';
import { ConversationReading } from './conversation-reading.ts';
import { MessageDelivery } from './message-delivery.ts';
import { MessageDraft } from './message-draft.ts';
import type { MessageGateway } from './message-gateway.ts';
import { createOperation, type MessageOperation } from './message-operation.ts';
import { MessageSchema } from './message-schema.ts';
import type { MessageStore } from './message-store.ts';
import { ScopedMessages } from './scoped-messages.ts';
import { SupportMessage } from './support-message.ts';
import { Ticket } from './ticket.ts';

/** How many messages of a conversation are persisted. */
const remembered = 80;
const saveDelayMs = 300;

/**
 * Controller of one conversation with the support, or of the form that begins a new one. It joins what the shop tells,
 * the shopper's draft and the outbox, and persists them in one record.
 */
export class MessageThreadController extends ScopedMessages {
  /** None for a conversation that has yet to begin. */
  threadId: number | undefined;
  /** What the phone remembers has been looked up. */
  ready = false;

  private readonly _clock: Clock;
  private readonly _draft = new MessageDraft();
  private readonly _reading: ConversationReading;
  private readonly _delivery: MessageDelivery;
  /** What went wrong with what the shopper writes or sends. */
  private _said: string | undefined;
  private _saveTimer: Timer | undefined;
  /** Until then nothing may be written over the phone's record: it could hold a message on its way. */
  private _isRecordRead = false;
  /** The form's record, once its conversation has begun. */
  private _formerScope: string | undefined;

  constructor(
    gateway: MessageGateway,
    store: MessageStore,
    threadId?: number,
    { clock = systemClock }: { clock?: Clock } = {},
  ) {
    super(gateway, store);
    this.threadId = threadId;
    this._clock = clock;
    const parts = {
      threadId: () => this.threadId,
      takeSchema: (schema: JsonObject) => this._takeSchema(schema),
      save: () => this.flush(),
    };
    this._reading = new ConversationReading(this, parts);
    this._reading.addListener(() => this.changed());
    this._delivery = new MessageDelivery(this, {
      save: () => this.flush(),
      tell: (error) => {
        this._said = error;
      },
      accept: (operation, receipt) => this._accept(operation, receipt),
      refuse: (receipt) => this._refuse(receipt),
    });
  }

  get error(): string | undefined {
    return this._said ?? this._reading.error;
  }

  get scope(): string {
    return this.threadId === undefined ? 'new' : `thread-${this.threadId}`;
  }

  // What the shop tells

  /** None until it is known. */
  get conversation(): Ticket | undefined {
    return this._reading.ticket;
  }

  /** The same as the shop has sent it; empty until it is known. */
  get ticket(): JsonObject {
    return this.conversation?.json ?? {};
  }

  get closed(): boolean {
    return this.conversation?.isClosed ?? false;
  }

  /** All that are there, as the shop has sent them, the oldest first. */
  get messages(): readonly JsonObject[] {
    return this._reading.pages.messages.map(({ json }) => json);
  }

  /** The messages from the newest back to where the next older page belongs: between them none is missing. */
  get connectedMessages(): readonly SupportMessage[] {
    return this._reading.pages.connected;
  }

  get hasOlder(): boolean {
    return this._reading.pages.hasOlder;
  }

  get olderCursor(): number | undefined {
    return this._reading.pages.olderCursor;
  }

  /** What the support has said last while the conversation was open. */
  get answers(): readonly SupportMessage[] {
    return this._reading.answers;
  }

  get refreshing(): boolean {
    return this._reading.loading;
  }

  get offline(): boolean {
    return this._reading.offline;
  }

  get loadingOlder(): boolean {
    return this._reading.loadingOlder;
  }

  /** Asks the shop how the conversation stands. */
  async refresh(): Promise<void> {
    if (!this.active) return;
    this._said = undefined;
    await this._reading.load();
  }

  /** The support has said or changed something. */
  renew(): Promise<void> {
    return this._reading.renew();
  }

  /** Reads the messages before those that are there. */
  loadOlder(): Promise<void> {
    return this._reading.loadOlder();
  }

  get isCutOff(): boolean {
    return this._delivery.isCutOff || this._reading.isCutOff;
  }

  /** Only asks: what was sent goes out again when the shopper wants it. */
  async heal(): Promise<void> {
    await this._delivery.heal();
    await this._reading.heal();
  }

  // What the shopper writes

  get draft(): Readonly<JsonObject> {
    return this._draft.values;
  }

  get subject(): string {
    return this._draft.subject;
  }

  get body(): string {
    return this._draft.body;
  }

  get fieldErrors(): Readonly<Record<string, string>> {
    return this._draft.errors;
  }

  get editable(): boolean {
    return this.active && !this.locked;
  }

  edit(key: string, value: JsonValue): void {
    if (!this.editable) return;
    this._draft.edit(key, value);
    this._said = undefined;
    this._saveTimer?.cancel();
    this._saveTimer = this._clock.after(saveDelayMs, () => void this._saveDraft());
    this.changed();
  }

  /** Finds what the shopper has to mend before the message can go; true when there is nothing. */
  validate(): boolean {
    const isValid = this._draft.validate(this.schema, this.threadId === undefined);
    this.changed();
    return isValid;
  }

  // What was sent

  /** What has no answer yet; empty when there is nothing like that. */
  get pending(): MessageOperation {
    return this._delivery.pending;
  }

  /** As long as something is pending, nothing else can be written here. */
  get locked(): boolean {
    return this._delivery.isOpen;
  }

  get busy(): boolean {
    return this._delivery.busy;
  }

  /** Sends what stands in the draft. True when the shop has it. */
  async send(): Promise<boolean> {
    const { threadId, schema } = this;
    const isNew = threadId === undefined;
    if (!this.editable || this.closed || (isNew && !schema.canCreate) || !this.validate()) return false;
    const payload = this._draft.payload(schema, isNew);
    const operation = isNew
      ? createOperation('create', '/account/messages', payload)
      : createOperation('reply', `/account/messages/${threadId}/messages`, payload);
    return this._delivery.begin(operation);
  }

  async setClosed(close: boolean): Promise<boolean> {
    if (!this.editable || this.threadId === undefined) return false;
    const kind = close ? 'close' : 'reopen';
    return this._delivery.begin(createOperation(kind, `/account/messages/${this.threadId}/${kind}`));
  }

  /** Sends what is pending once more, under its id. */
  retry(): Promise<boolean> {
    return this._delivery.send();
  }

  /** Asks the shop what has become of what is pending. */
  recover(): Promise<boolean> {
    return this._delivery.recover();
  }

  private _refuse({ message, issues }: JsonObject): void {
    this._said = plainText(message) || 'پیام ثبت نشد. اطلاعات را بررسی کنید.';
    const faults = objectList(issues).filter(({ field }) => typeof field === 'string');
    this._draft.refuse(
      Object.fromEntries(faults.map(({ field, message }) => [String(field), plainText(message)])),
    );
  }

  private _accept({ kind }: MessageOperation, receipt: JsonObject): void {
    const ticket = Ticket.resolve(receipt.ticket);
    const [message] = SupportMessage.listOf([receipt.message]);
    const ticketId = ticket?.id ?? 0;
    const isCanonical =
      kind === 'create' ? ticketId > 0 : kind === 'reply' ? message : ticketId === this.threadId;
    if (!isCanonical) throw new FormatError('Missing canonical support receipt');
    if (kind !== 'create' && ticket && ticketId !== this.threadId)
      throw new FormatError('Wrong support receipt ticket');

    const { scope } = this;
    if (ticket) {
      this._reading.learn(ticket);
      this.threadId = ticketId;
    }
    if (message) this._reading.pages.put([message]);
    if (kind === 'create' || kind === 'reply') this._draft.clear();
    if (scope === this.scope) return;
    this._formerScope = scope;
    // Whoever found the conversation in the list may have written there already.
    this._isRecordRead = false;
  }

  // What the phone remembers

  /** Shows what the phone remembers, then what the shop tells. */
  async initialize(): Promise<void> {
    if (!this.active) return;
    await this._restore();
    if (!this.active) return;
    this.ready = true;
    this.changed();
    await this.refresh();
  }

  /** Stores everything that the phone remembers of the conversation. */
  async flush(): Promise<void> {
    this._saveTimer?.cancel();
    if (this.owner < 1) return;
    if (!this._isRecordRead) await this._catchUp();
    const { ticket, connectedMessages, pending, schema, _formerScope: former } = this;
    await this.store.write(this.owner, this.scope, {
      ticket,
      messages: connectedMessages.slice(-remembered).map(({ json }) => json),
      draft: this._draft.typed,
      pending: { ...pending },
      schema: schema.json,
    });
    if (former === undefined) return;
    await this.store.write(this.owner, former, {});
    this._formerScope = undefined;
  }

  override dispose(): void {
    this._saveTimer?.cancel();
    this._reading.dispose();
    super.dispose();
  }

  private async _restore(): Promise<void> {
    try {
      const record = await this.store.read(this.owner, this.scope);
      // The list knows what is asked for, too, so that a first question can be written without a network.
      record.schema ??= (await this.store.read(this.owner, 'list').catch(() => record)).schema ?? {};
      if (!this.active) return;
      this._takeRecord(record);
      this._draft.putDefaults(this.schema);
    } catch (error) {
      this._isRecordRead ||= error instanceof FormatError;
    }
  }

  private _takeSchema(schema: JsonObject): void {
    this.schema = new MessageSchema(schema);
    this._draft.putDefaults(this.schema);
  }

  private _takeRecord(record: JsonObject): void {
    if (this._isRecordRead) return;
    this._isRecordRead = true;
    this._reading.restore(record);
    if (Object.keys(this.schema.json).length === 0) this.schema = new MessageSchema(objectMap(record.schema));
    this._draft.restore(objectMap(record.draft));
    this._delivery.restore(objectMap(record.pending));
  }

  /** The record could not be read before: what it holds must not be lost when it is written now. */
  private async _catchUp(): Promise<void> {
    try {
      this._takeRecord(await this.store.read(this.owner, this.scope));
      this.changed();
    } catch (error) {
      if (!(error instanceof FormatError)) throw error;
      this._isRecordRead = true;
    }
  }

  private async _saveDraft(): Promise<void> {
    try {
      await this.flush();
    } catch {
      if (!this.active) return;
      this._said = 'ذخیره پیش‌نویس انجام نشد. دوباره تلاش کنید.';
      this.changed();
    }
  }
}
