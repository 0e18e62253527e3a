import type { JsonObject } from '../../base/json.ts';
import { AddressPhone } from '../addresses/address-phone.testing.ts';
import { MessageCenterController } from './message-center-controller.ts';
import { AuthMessageGateway } from './message-gateway.ts';
import { MessageStore } from './message-store.ts';
import { MessageThreadController } from './message-thread-controller.ts';

/** A phone whose shopper writes to the support. */
export class MessagePhone extends AddressPhone {
  static async open(account?: number): Promise<MessagePhone> {
    const phone = new MessagePhone(account);
    await phone.signIn();
    return phone;
  }

  /** A conversation of the shopper in which so many messages stand, or the form of a new one. */
  thread(id?: number): MessageThreadController {
    const { auth, clock } = this;
    return new MessageThreadController(new AuthMessageGateway(auth), this._store, id, { clock });
  }

  async openThread(id?: number): Promise<MessageThreadController> {
    const thread = this.thread(id);
    await thread.initialize();
    return thread;
  }

  center(): MessageCenterController {
    return new MessageCenterController(new AuthMessageGateway(this.auth), this._store);
  }

  /** Begins a conversation from another device; gives its number. */
  converse(messages = 0): number {
    const { support } = this.shop;
    const opening = { kind: 'create', subject: 'پرسش', body: 'سلام', details: {} } as const;
    const { ticket } = support.write(this.account, crypto.randomUUID(), opening);
    const id = Number((ticket as JsonObject).id);
    for (let count = 1; count <= messages; count++) this.answer(id, `پاسخ ${count}`);
    return id;
  }

  answer(ticket: number, answer: string): void {
    this.shop.support.serve(ticket, { answer });
  }

  /** The bodies of all messages that the shop has of a conversation. */
  said(ticket: number): string[] {
    const rows = this.shop.database.all(
      'SELECT body FROM support_messages WHERE ticket = ? ORDER BY id',
      ticket,
    );
    return rows.map(({ body }) => String(body));
  }

  record(scope: string): JsonObject {
    const { value } = JSON.parse(
      this.texts.get(`zelvora.messages.${this.account}.${scope}`) ?? '{}',
    ) as JsonObject;
    return (value ?? {}) as JsonObject;
  }

  private get _store(): MessageStore {
    return new MessageStore(this.secureStore);
  }
}
