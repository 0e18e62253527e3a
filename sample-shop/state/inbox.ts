/*
 * Keeps notifications about orders in a database table and hands them out page by page for one
 * account. Each is stored as finished JSON text when it is told, so a later change to the labels
 * leaves old ones as they were. The id that telling returns, the event_id on a page and the id
 * taken for marking as read are the same string.
 */
import type { Clock } from '../../app/base/clock.ts';
import { persianDigits } from '../../app/base/digits.ts';
import { instantText } from '../../app/base/instant.ts';
import { type JsonObject, textForm } from '../../app/base/json.ts';
import type { Row, ShopDatabase } from './shop-database.ts';

/**
 * The SQL in markRead spells this prefix out again, so both must change together.
 */
const prefix = 'wp-panel:';

const labels: Readonly<Record<string, string>> = {
  pending: 'در انتظار پرداخت',
  processing: 'در حال آماده‌سازی',
  'on-hold': 'در انتظار بررسی',
  shipped: 'ارسال شده',
  completed: 'تکمیل شده',
  cancelled: 'لغو شده',
  refunded: 'بازپرداخت شده',
  failed: 'ناموفق',
};

/** The notifications of all accounts about their orders, read and unread. */
export class Inbox {
  private readonly _database: ShopDatabase;
  private readonly _clock: Clock;

  constructor(database: ShopDatabase, clock: Clock) {
    this._database = database;
    this._clock = clock;
    database.define(`
      CREATE TABLE IF NOT EXISTS notifications (
        id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER NOT NULL, content TEXT NOT NULL, is_read INTEGER NOT NULL);
      CREATE INDEX IF NOT EXISTS notifications_of_account ON notifications (account, id)`);
  }

  /** Tells an account how an order stands. Answers with the id by which every road names this event. */
  tell(account: number, order: JsonObject, told?: { readonly at: string }): string {
    const status = textForm(order.status);
    // A status outside the table gets an empty label, and the body then leaves the status out.
    const label = labels[status] ?? '';
    const content = {
      kind: 'order.updated',
      order_id: order.id ?? 0,
      created_at: told?.at ?? instantText(this._clock.now()),
      status: `wc-${status}`,
      status_label: label,
      title: `سفارش ${persianDigits(textForm(order.number))}`,
      body: label ? `وضعیت سفارش شما به «${label}» تغییر کرد.` : 'وضعیت سفارش شما تغییر کرد.',
    };
    // With `told`, the row goes in as already read, so it never adds to the unread count.
    const { lastId } = this._database.run(
      'INSERT INTO notifications (account, content, is_read) VALUES (?, ?, ?)',
      account,
      JSON.stringify(content),
      told ? 1 : 0,
    );
    return `${prefix}${lastId}`;
  }

  /** The newest first; `before` leaves out all from this number on. */
  page(account: number, limit: number, before: bigint | undefined): JsonObject {
    // Asks for one row more than is shown. With a limit of 20, a 21st row proves that there is
    // more, and next_before becomes the 20th row's id, which the next call leaves out.
    const rows = this._database.all(
      'SELECT * FROM notifications WHERE account = ? AND id < ? ORDER BY id DESC LIMIT ?',
      account,
      before ?? 2n ** 62n,
      limit + 1,
    );
    const shown = rows.slice(0, limit);
    // Counts over the whole account, not just this page.
    const unread = this._database.one(
      'SELECT count(*) AS count FROM notifications WHERE account = ? AND is_read = 0',
      account,
    );
    return {
      items: shown.map(read),
      unread_count: Number(unread?.count),
      next_before: rows.length > limit ? Number(shown.at(-1)?.id) : null,
    };
  }

  /** False when the account has no such notification. */
  markRead(account: number, eventId: string): boolean {
    // SQLite counts matched rows, so marking a notification a second time still answers true.
    const { changes } = this._database.run(
      "UPDATE notifications SET is_read = 1 WHERE account = ? AND ? = 'wp-panel:' || id",
      account,
      eventId,
    );
    return changes > 0;
  }
}

function read(row: Row): JsonObject {
  return {
    event_id: `${prefix}${row.id}`,
    read: row.is_read === 1,
    ...(JSON.parse(String(row.content)) as JsonObject),
  };
}
