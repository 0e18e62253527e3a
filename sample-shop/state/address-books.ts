/*
 * Stores saved addresses and each account's two default choices, and lets a client change them
 * only from a state it has seen. A write goes through AnsweredRequests, which runs it in a
 * transaction and keeps the receipt; the work inside checks the revision, changes rows and then
 * raises the book's revision. A refusal travels as a thrown Refused and becomes an ordinary
 * receipt, so it has to be thrown before any address or default is changed: the work then ends
 * normally, and earlier changes would be stored along with the refusal.
 */
import { randomBytes } from 'node:crypto';
import { isInteger, isJsonObject, type JsonObject, type JsonValue } from '../../app/base/json.ts';
import { editableKeys } from '../../app/features/addresses/saved-address.ts';
import { faultOf } from './address-schema.ts';
import type { AnsweredRequests } from './answered-requests.ts';
import { sampleAddresses } from './sample-addresses.ts';
import type { Row, ShopDatabase } from './shop-database.ts';

/**
 * The base is the revision that the writer last saw, but of two different things: of the whole
 * book for add and defaults, of the single address for change and remove.
 */
export type AddressWrite =
  | { readonly kind: 'add'; readonly base: JsonValue; readonly address: JsonObject }
  | { readonly kind: 'change'; readonly base: JsonValue; readonly id: string; readonly address: JsonObject }
  | { readonly kind: 'remove'; readonly base: JsonValue; readonly id: string }
  | {
      /**
       * Both defaults are replaced together, and null clears one. To keep one as it is, its
       * present id must be sent again.
       */
      readonly kind: 'defaults';
      readonly base: JsonValue;
      readonly billing: JsonValue;
      readonly shipping: JsonValue;
    };

/** A write that changes nothing; its receipt says why. */
class Refused extends Error {
  readonly code: string;

  constructor(code: string) {
    super(code);
    this.code = code;
  }
}

/**
 * The address books of all accounts. Writes are idempotent: the outcome of each is stored as its receipt, a refusal
 * too, which a client that has lost the answer can read.
 */
export class AddressBooks {
  private readonly _database: ShopDatabase;
  private readonly _answered: AnsweredRequests;

  constructor(database: ShopDatabase, answered: AnsweredRequests) {
    this._database = database;
    this._answered = answered;
    database.define(`
      CREATE TABLE IF NOT EXISTS address_books (
        account INTEGER PRIMARY KEY, revision INTEGER NOT NULL, billing TEXT, shipping TEXT);
      CREATE TABLE IF NOT EXISTS saved_addresses (
        place INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, account INTEGER NOT NULL, revision INTEGER NOT NULL,
        content TEXT NOT NULL)`);
    // Sample books are filled in only while no account has a book, so a later start with the same
    // database adds nothing.
    if (database.one('SELECT account FROM address_books')) return;
    for (const [account, addresses] of sampleAddresses) this._fill(account, addresses);
  }

  /** The book as clients read it. */
  document(account: number): JsonObject {
    // Reading can write: an account without a book gets its row here, with revision 0 and no
    // defaults.
    const { revision, billing, shipping } = this._book(account);
    const rows = this._database.all(
      'SELECT * FROM saved_addresses WHERE account = ? ORDER BY place',
      account,
    );
    return {
      revision: Number(revision),
      items: rows.map(addressOf),
      defaults: { billing_id: textOrNull(billing), shipping_id: textOrNull(shipping) },
    };
  }

  /** One address in its present state; nothing for another account's. */
  find(account: number, id: string): JsonObject | undefined {
    // The account is part of the condition, so an id from another account's book looks the same as
    // one that does not exist.
    const row = this._database.one('SELECT * FROM saved_addresses WHERE account = ? AND id = ?', account, id);
    return row && addressOf(row);
  }

  /** The receipt of a write; nothing for one that has never come. */
  receipt(account: number, operationId: string): JsonObject | undefined {
    return this._answered.find(scopeOf(account), operationId);
  }

  /**
   * The whole write counts as the content of the request. Repeating an operation id with the same
   * write returns the first receipt, even if the book has changed since; with another write it
   * throws RequestIdReused.
   */
  write(account: number, operationId: string, write: AddressWrite): JsonObject {
    const content = write as unknown as JsonObject;
    return this._answered.once(scopeOf(account), operationId, content, (): JsonObject => {
      try {
        const address = this._write(account, write);
        return { operation_id: operationId, operation_status: 'accepted', address };
      } catch (error) {
        // Only refusals become receipts. Another error leaves the work before an answer is stored,
        // so the same operation id can be tried again.
        if (!(error instanceof Refused)) throw error;
        const { code } = error;
        return { operation_id: operationId, operation_status: 'rejected', address: null, code };
      }
    }).answer;
  }

  private _write(account: number, write: AddressWrite): JsonObject | null {
    switch (write.kind) {
      case 'add': {
        this._mustStandAt(account, write.base);
        // The address is checked before the insert, so a refusal leaves no row behind.
        const id = this._insert(account, checked(write.address, {}));
        // The first address is the one that orders begin with.
        this._database.run(
          `UPDATE address_books SET billing = ?1, shipping = ?1 WHERE account = ?2
           AND (SELECT count(*) FROM saved_addresses WHERE account = ?2) = 1`,
          id,
          account,
        );
        // With an empty book at revision 0, an add with base 0 stores the address, makes it both
        // defaults and leaves the book at 1. A second add must then come with base 1.
        this._raise(account);
        return this.find(account, id) ?? null;
      }
      case 'change': {
        // Taking the revision out leaves the stored fields, which fill in whatever the change does
        // not mention.
        const { revision, ...known } = this._current(account, write.id, write.base);
        this._database.run(
          'UPDATE saved_addresses SET content = ?, revision = ? WHERE id = ?',
          JSON.stringify(checked(write.address, known)),
          Number(revision) + 1,
          write.id,
        );
        // Two counters move: an address at revision 3 goes to 4, and the book's own goes up by one
        // as well, so an add or defaults write based on the older book is refused.
        this._raise(account);
        return this.find(account, write.id) ?? null;
      }
      case 'remove': {
        this._current(account, write.id, write.base);
        const { billing, shipping } = this._book(account);
        // A default must be moved or cleared first; this keeps the defaults from pointing at a
        // deleted address.
        if ([billing, shipping].includes(write.id)) throw new Refused('default_address');
        this._database.run('DELETE FROM saved_addresses WHERE id = ?', write.id);
        this._raise(account);
        return null;
      }
      case 'defaults': {
        this._mustStandAt(account, write.base);
        const [billing, shipping] = [write.billing, write.shipping].map((id) => {
          // Null passes as a cleared default; an id must belong to this account's book. One bad id
          // refuses both choices.
          if (id !== null && (typeof id !== 'string' || !this.find(account, id))) {
            throw new Refused('address_not_found');
          }
          return id;
        });
        this._database.run(
          'UPDATE address_books SET billing = ?, shipping = ? WHERE account = ?',
          billing ?? null,
          shipping ?? null,
          account,
        );
        this._raise(account);
        return null;
      }
    }
  }

  /**
   * Creates the row when it is missing, because raising the revision and setting defaults are
   * plain updates that would otherwise touch nothing.
   */
  private _book(account: number): Row {
    const find = () => this._database.one('SELECT * FROM address_books WHERE account = ?', account);
    const known = find();
    if (known) return known;
    this._database.run('INSERT INTO address_books (account, revision) VALUES (?, 0)', account);
    return find() ?? {};
  }

  private _mustStandAt(account: number, base: JsonValue): void {
    if (!isInteger(base) || base !== this._book(account).revision) throw new Refused('book_changed');
  }

  /** The address that a write means, when the writer has seen its present state. */
  private _current(account: number, id: string, base: JsonValue): JsonObject {
    // Existence is tested before the revision, so a client can tell a removed address from one
    // that was changed elsewhere.
    const address = this.find(account, id);
    if (!address) throw new Refused('address_not_found');
    if (address.revision !== base) throw new Refused('address_changed');
    return address;
  }

  private _raise(account: number): void {
    this._database.run('UPDATE address_books SET revision = revision + 1 WHERE account = ?', account);
  }

  /**
   * Leaves the book's row alone: callers set defaults and revision themselves. A new address
   * starts at revision 1.
   */
  private _insert(account: number, content: JsonObject): string {
    const id = randomBytes(16).toString('hex');
    this._database.run(
      'INSERT INTO saved_addresses (id, account, revision, content) VALUES (?, ?, 1, ?)',
      id,
      account,
      JSON.stringify(content),
    );
    return id;
  }

  /**
   * Writes the book directly at revision 1 with the first address as both defaults, or null for an
   * empty list. A sample that fails the check throws out of the constructor, as nothing here
   * catches it.
   */
  private _fill(account: number, addresses: readonly JsonObject[]): void {
    const [first = null] = addresses.map((address) => this._insert(account, checked(address, {})));
    this._database.run(
      'INSERT INTO address_books (account, revision, billing, shipping) VALUES (?, 1, ?, ?)',
      account,
      first,
      first,
    );
  }
}

/** What is stored of an address: all its texts, if only empty ones, and its point. */
function checked(changes: JsonObject, known: JsonObject): JsonObject {
  const address: JsonObject = {};
  // An empty text counts as a value and clears the field, while null or a missing key keeps the
  // known text. With city "A" known, "" stores "" and null stores "A".
  for (const key of editableKeys) address[key] = changes[key] ?? known[key] ?? '';
  // Here null has a meaning of its own: it removes the point. Only a missing key keeps the known
  // one.
  address.location = (Object.hasOwn(changes, 'location') ? changes.location : known.location) ?? null;
  // The merged address is judged as a whole, so changing only the country can fail on a city kept
  // from before.
  const fault = faultOf(address);
  if (fault) throw new Refused(fault);
  return address;
}

function addressOf(row: Row): JsonObject {
  const content = JSON.parse(String(row.content)) as JsonValue;
  // The content is spread last, so an id or revision inside it would replace the one from the row.
  return { id: String(row.id), revision: Number(row.revision), ...(isJsonObject(content) && content) };
}

function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}

function scopeOf(account: number): string {
  return `address:${account}`;
}
