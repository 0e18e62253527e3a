import type { Shop } from '../../sample-shop/shop.ts';
import type { FoundFault } from './ledger.ts';

/** Keeps books of what shoppers have sent to the support, and compares them with what the shop has got. */
export class MessageBook {
  private readonly _shop: Shop;
  private readonly _accounts: readonly number[];
  /** By its text, which no other message has: whose it is. */
  private readonly _sent = new Map<string, number>();

  constructor(shop: Shop, accounts: readonly number[]) {
    this._shop = shop;
    this._accounts = accounts;
  }

  get count(): number {
    return this._sent.size;
  }

  /** A message leaves the phone, perhaps not for the first time. */
  sent(account: number, text: string): void {
    this._sent.set(text, account);
  }

  conversations(account: number): number[] {
    const rows = this._shop.database.all('SELECT id FROM support_tickets WHERE account = ?', account);
    return rows.map(({ id }) => Number(id));
  }

  /** Every message that was sent is there once, in a conversation of whoever has written it. */
  compare(): FoundFault | undefined {
    const arrived = new Map<string, number[]>();
    for (const account of this._accounts) {
      for (const text of this._saidBy(account)) arrived.set(text, [...(arrived.get(text) ?? []), account]);
    }
    for (const [text, accounts] of arrived) {
      const isOwn = accounts.every((account) => account === this._sent.get(text));
      if (accounts.length > 1 || !isOwn)
        return { kind: 'doubled', text: `${text} arrived from ${accounts.join(' and ')}` };
    }
    const missing = [...this._sent.keys()].find((text) => !arrived.has(text));
    return missing === undefined ? undefined : { kind: 'lost', text: missing };
  }

  private _saidBy(account: number): string[] {
    const rows = this._shop.database.all(
      `SELECT body FROM support_tickets WHERE account = ?1 UNION ALL
        SELECT message.body FROM support_messages AS message JOIN support_tickets AS ticket
        ON ticket.id = message.ticket WHERE ticket.account = ?1 AND message.role = 'customer'`,
      account,
    );
    return rows.map(({ body }) => String(body));
  }
}
