/*
 * Keeps support conversations in two tables and serves lists, threads and shoppers' writes from
 * them. A shopper's write goes through the answered requests under its operation id, and its
 * receipt is then built from the tables as they stand. Accepted new writes and staff acts are
 * announced to the ticket's account by events with empty data, so a listener has to fetch the
 * change itself. Opening the newest part of a thread can also start a timer, after which the staff
 * answers or closes the conversation through the same path as any other staff act.
 */
import type { Clock, Timer } from '../../app/base/clock.ts';
import { instantText } from '../../app/base/instant.ts';
import type { JsonObject } from '../../app/base/json.ts';
import type { AnsweredRequests } from './answered-requests.ts';
import { type StaffHabit, sampleConversations } from './sample-conversations.ts';
import type { Row, ShopDatabase } from './shop-database.ts';
import type { ShopEvents } from './shop-events.ts';

export type SupportWrite =
  | { readonly kind: 'create'; readonly subject: string; readonly body: string; readonly details: JsonObject }
  | { readonly kind: 'reply'; readonly ticket: number; readonly body: string }
  | { readonly kind: 'close' | 'reopen'; readonly ticket: number };

const ticketsPerPage = 12;
const messagesPerPage = 30;
/**
 * Equals the number of texts in staffAnswers, which are picked by the count of answers so far (0,
 * 1, 2). Raised alone, it would have the staff send an empty answer.
 */
const mostAnswers = 3;
const habitMs = 7000;

const staffAnswers = [
  'سلام، پیامتان را دیدیم و در حال بررسی هستیم.',
  'بررسی شد. لطفاً برد را یک بار بدون نمایشگر روشن کنید و نتیجه را بنویسید.',
  'اگر پرسش دیگری دارید همین‌جا بنویسید.',
];

/** The shop's support: what shoppers ask and what the staff answers. */
export class Support {
  private readonly _database: ShopDatabase;
  private readonly _answered: AnsweredRequests;
  private readonly _events: ShopEvents;
  private readonly _clock: Clock;
  /**
   * The latest timer of each ticket. Timers that have fired or been cancelled stay in the map, so
   * ask for `active` rather than for presence.
   */
  private readonly _plans = new Map<number, Timer>();

  constructor(database: ShopDatabase, answered: AnsweredRequests, events: ShopEvents, clock: Clock) {
    this._database = database;
    this._answered = answered;
    this._events = events;
    this._clock = clock;
    database.define(`
      CREATE TABLE IF NOT EXISTS support_tickets (
        id INTEGER PRIMARY KEY, account INTEGER NOT NULL, subject TEXT NOT NULL, body TEXT NOT NULL,
        details TEXT NOT NULL, status TEXT NOT NULL, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL,
        unread INTEGER NOT NULL, habit TEXT);
      CREATE TABLE IF NOT EXISTS support_messages (
        id INTEGER PRIMARY KEY, ticket INTEGER NOT NULL, role TEXT NOT NULL, body TEXT NOT NULL,
        created_at INTEGER NOT NULL);
      CREATE INDEX IF NOT EXISTS support_messages_of_ticket ON support_messages (ticket, id)`);
    // Samples go only into an empty table, so a database that already has conversations isn't
    // filled again.
    if (database.one('SELECT id FROM support_tickets')) return;
    // One transaction, because a partly filled table would pass the check above at the next start
    // and never get the rest.
    database.transaction(() => {
      for (const { messages, habit, unread, ...ticket } of sampleConversations(clock.now())) {
        const id = this._open({ ...ticket, details: {} });
        // Each message also moves the ticket's updated_at, so messages have to come in order of
        // time for it to end at the last one.
        for (const { role, body, createdAt } of messages) this._write(id, role, body, createdAt);
        database.run(
          'UPDATE support_tickets SET unread = ?, habit = ? WHERE id = ?',
          unread,
          habit ?? null,
          id,
        );
      }
    });
  }

  /** The conversations in which something was said last come first; pages count from 1. */
  page(account: number, page: number, search: string): { items: JsonObject[]; hasMore: boolean } {
    // Asks for 13 rows to show 12: the extra one only tells that there is another page. Page 2
    // skips 12 rows. In the inner query the bare `ticket` and `body` are columns of
    // support_messages, while `ticket.id` is the outer row.
    const rows = this._database.all(
      `SELECT * FROM support_tickets AS ticket WHERE account = ?1 AND (?2 = '' OR instr(lower(subject), ?2) > 0
        OR instr(lower(body), ?2) > 0 OR EXISTS (
          SELECT 1 FROM support_messages WHERE ticket = ticket.id AND instr(lower(body), ?2) > 0))
        ORDER BY updated_at DESC, id DESC LIMIT ?3 OFFSET ?4`,
      account,
      search.trim().toLowerCase(),
      ticketsPerPage + 1,
      (page - 1) * ticketsPerPage,
    );
    return {
      items: rows.slice(0, ticketsPerPage).map((row) => this._ticketOf(row)),
      hasMore: rows.length > ticketsPerPage,
    };
  }

  /** A conversation with its newest messages, or with those before one; nothing for somebody else's. */
  thread(account: number, ticket: number, before: number | undefined): JsonObject | undefined {
    const row = this._find(account, ticket);
    if (!row) return undefined;
    // Newest first, and again one row more than is shown, to learn whether older ones exist.
    const rows = this._database.all(
      'SELECT * FROM support_messages WHERE ticket = ? AND id < ? ORDER BY id DESC LIMIT ?',
      ticket,
      before ?? Number.MAX_SAFE_INTEGER,
      messagesPerPage + 1,
    );
    const shown = rows.slice(0, messagesPerPage);
    // Only opening the newest part counts as reading; paging back neither clears the stored count
    // nor starts a staff act.
    if (before === undefined) {
      this._database.run('UPDATE support_tickets SET unread = 0 WHERE id = ?', ticket);
      this._followHabit(row);
    }
    // The oldest message shown is the next cursor. As `before` is exclusive, the following page
    // starts right below it, without a gap or a repeat.
    const oldest = shown.at(-1)?.id;
    // The row was read before the update above, so its old unread count is replaced here.
    return {
      ticket: this._ticketOf({ ...row, unread: 0 }),
      messages: shown.map(readMessage),
      pagination: {
        has_more: rows.length > messagesPerPage,
        ...(oldest !== undefined && { next_before_id: Number(oldest) }),
      },
    };
  }

  /** Takes a write of the shopper once, however often it comes; the receipt tells what has become of it. */
  write(account: number, operationId: string, write: SupportWrite): JsonObject {
    const { repeated } = this._answered.once(scopeOf(account), operationId, write, () =>
      this._apply(account, write),
    );
    const receipt = this.outcome(account, operationId) ?? {};
    // A repeated or rejected write changed nothing, so no event goes out for it.
    if (!repeated && receipt.operation_status === 'accepted')
      this._tell(account, write.kind === 'reply' || write.kind === 'create');
    return receipt;
  }

  /** What has become of a write, as it stands now; nothing for one that has never come. */
  outcome(account: number, operationId: string): JsonObject | undefined {
    const kept = this._answered.find(scopeOf(account), operationId);
    if (!kept) return undefined;
    const { ticket, message } = kept;
    // The ticket id marks acceptance: a refusal from _apply holds only a message text. In an
    // accepted reply `message` is the id of a row instead.
    if (ticket === undefined) return { operation_id: operationId, operation_status: 'rejected', ...kept };
    // Only ids were kept, so the ticket is read afresh: a reply whose conversation was closed
    // since then shows it as closed.
    const row = this._find(account, Number(ticket));
    const said =
      message === undefined
        ? undefined
        : this._database.one('SELECT * FROM support_messages WHERE id = ?', Number(message));
    return {
      operation_id: operationId,
      operation_status: 'accepted',
      ...(row && { ticket: this._ticketOf(row) }),
      ...(said && { message: readMessage(said) }),
    };
  }

  /** The staff answers, or changes the state of a conversation. False when there is no such conversation. */
  serve(ticket: number, { answer, status }: { answer?: string; status?: string }): boolean {
    const row = this._database.one('SELECT * FROM support_tickets WHERE id = ?', ticket);
    if (!row) return false;
    if (answer !== undefined) {
      this._write(ticket, 'support', answer, this._clock.now());
      this._database.run(
        "UPDATE support_tickets SET unread = unread + 1, status = 'answered' WHERE id = ?",
        ticket,
      );
    }
    // Comes after the answer, so that a status given along with it replaces 'answered'.
    if (status !== undefined) this._setStatus(ticket, status);
    this._tell(Number(row.account), answer !== undefined);
    return true;
  }

  close(): void {
    // A timer left running would still call serve, which needs the database.
    for (const plan of this._plans.values()) plan.cancel();
  }

  /**
   * The result is what outcome later finds for the operation: ids when the write was accepted, a
   * text for the shopper when it was refused.
   */
  private _apply(account: number, write: SupportWrite): JsonObject {
    const now = this._clock.now();
    if (write.kind === 'create') {
      const { subject, body, details } = write;
      return { ticket: this._open({ account, subject, body, details, status: 'open', createdAt: now }) };
    }
    const { ticket } = write;
    const row = this._find(account, ticket);
    if (!row) return { message: 'این گفت‌وگو پیدا نشد.' };
    if (write.kind !== 'reply') {
      this._plans.get(ticket)?.cancel(); // an answer now would open it again
      this._setStatus(ticket, write.kind === 'close' ? 'closed' : 'open');
      return { ticket };
    }
    // A closed conversation has to be reopened by a write of its own before it takes a reply.
    if (row.status === 'closed')
      return { message: 'پشتیبانی این گفت‌وگو را بسته است. برای پیام تازه آن را ادامه دهید.' };
    // Puts an answered conversation back to open. The time of change is left to _write.
    this._database.run("UPDATE support_tickets SET status = 'open' WHERE id = ?", ticket);
    return { ticket, message: this._write(ticket, 'customer', write.body, now) };
  }

  private _open(ticket: {
    account: number;
    subject: string;
    body: string;
    details: JsonObject;
    status: string;
    createdAt: number;
  }): number {
    const { account, subject, body, details, status, createdAt } = ticket;
    // The values follow the column order of the table. The first ticket gets id 6201 and later
    // ones the highest id plus one; createdAt fills both times, and the ticket starts with nothing
    // unread and no habit.
    return this._database.run(
      `INSERT INTO support_tickets VALUES (
        (SELECT coalesce(max(id), 6200) + 1 FROM support_tickets), ?, ?, ?, ?, ?, ?, ?, 0, NULL)`,
      account,
      subject,
      body,
      JSON.stringify(details),
      status,
      createdAt,
      createdAt,
    ).lastId;
  }

  /**
   * Moves the ticket's updated_at, by which page sorts, but leaves status and unread count to the
   * caller. Returns the id of the new message.
   */
  private _write(ticket: number, role: string, body: string, createdAt: number): number {
    this._database.run('UPDATE support_tickets SET updated_at = ? WHERE id = ?', createdAt, ticket);
    return this._database.run(
      'INSERT INTO support_messages (ticket, role, body, created_at) VALUES (?, ?, ?, ?)',
      ticket,
      role,
      body,
      createdAt,
    ).lastId;
  }

  private _setStatus(ticket: number, status: string): void {
    const now = this._clock.now();
    this._database.run(
      'UPDATE support_tickets SET status = ?, updated_at = ? WHERE id = ?',
      status,
      now,
      ticket,
    );
  }

  /**
   * Somebody else's ticket looks just like one that doesn't exist.
   */
  private _find(account: number, ticket: number): Row | undefined {
    return this._database.one('SELECT * FROM support_tickets WHERE id = ? AND account = ?', ticket, account);
  }

  private _tell(account: number, isMessage: boolean): void {
    this._events.publish(isMessage ? 'message.created' : 'ticket.updated', {}, { account });
  }

  private _ticketOf(row: Row): JsonObject {
    // The opening text lives in the ticket, not among the messages, so it serves as the last
    // message until there is one.
    const last = this._database.one(
      'SELECT body FROM support_messages WHERE ticket = ? ORDER BY id DESC LIMIT 1',
      Number(row.id),
    );
    return {
      id: Number(row.id),
      subject: htmlOf(String(row.subject)),
      body: String(row.body),
      status: String(row.status),
      created_at: instantText(Number(row.created_at)),
      updated_at: instantText(Number(row.updated_at)),
      unread_count: Number(row.unread),
      last_message: htmlOf(String(last?.body ?? row.body)),
    };
  }

  /** In some conversations the staff is at work while the shopper reads. */
  private _followHabit({ id, status, habit }: Row): void {
    const ticket = Number(id);
    // An active timer is left alone: reading again within the 7 seconds neither postpones the act
    // nor doubles it.
    if (habit === null || status === 'closed' || this._plans.get(ticket)?.active) return;
    const answers = this._answersSinceQuestion(ticket);
    // After three answers the staff waits until the shopper writes again, which sets the count
    // back to 0.
    if ((habit as StaffHabit) === 'answers' && answers >= mostAnswers) return;
    const act =
      (habit as StaffHabit) === 'answers' ? { answer: staffAnswers[answers] ?? '' } : { status: 'closed' };
    // Plans a single act. The next answer needs the thread to be opened again after this one has
    // come.
    this._plans.set(
      ticket,
      this._clock.after(habitMs, () => this.serve(ticket, act)),
    );
  }

  /**
   * Counts the messages after the shopper's last one. With the shopper's at id 10 and the staff's
   * at 11 and 12 it gives 2, which picks the third text. Without any message of the shopper it
   * counts them all.
   */
  private _answersSinceQuestion(ticket: number): number {
    const row = this._database.one(
      `SELECT count(*) AS count FROM support_messages WHERE ticket = ?1 AND id >
        (SELECT coalesce(max(id), 0) FROM support_messages WHERE ticket = ?1 AND role = 'customer')`,
      ticket,
    );
    return Number(row?.count ?? 0);
  }
}

function scopeOf(account: number): string {
  return `support/${account}`;
}

function readMessage(row: Row): JsonObject {
  return {
    id: Number(row.id),
    body: String(row.body),
    sender_role: String(row.role),
    created_at: instantText(Number(row.created_at)),
  };
}

/**
 * Ampersands have to go first, or the one brought in for '<' would be escaped a second time.
 */
function htmlOf(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
}
