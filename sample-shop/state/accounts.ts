import { createHash, randomBytes, randomUUID } from 'node:crypto';
import type { Clock } from '../../app/base/clock.ts';
import { instantText } from '../../app/base/instant.ts';
import { type JsonObject, objectMap } from '../../app/base/json.ts';
import { BadRequest, type ShopRequest } from '../http/shop-request.ts';
import { PassingRecords } from './passing-records.ts';
import { profileAddressSchema } from './profile-addresses.ts';
import { type SampleAccount, sampleAccounts } from './sample-accounts.ts';
import type { Row, ShopDatabase } from './shop-database.ts';

/** The account and session behind a bearer token. */
export interface SignedIn {
  readonly accountId: number;
  readonly sessionId: string;
}

const sessionDays = 90;

/** Accounts and their sessions. Of a token only the digest is stored. */
export class Accounts {
  private readonly _database: ShopDatabase;
  private readonly _clock: Clock;
  private readonly _answers = new Map<string, JsonObject>();
  private readonly _proofs: PassingRecords<{ readonly sessionId: string }>;

  constructor(database: ShopDatabase, clock: Clock) {
    this._database = database;
    this._clock = clock;
    this._proofs = new PassingRecords(database, clock, 'proofs');
    database.define(`
      CREATE TABLE IF NOT EXISTS accounts (
        id INTEGER PRIMARY KEY, phone TEXT UNIQUE, profile TEXT NOT NULL, capabilities TEXT NOT NULL, state TEXT NOT NULL);
      CREATE TABLE IF NOT EXISTS account_sessions (
        id TEXT PRIMARY KEY, token_digest TEXT NOT NULL UNIQUE, account INTEGER NOT NULL REFERENCES accounts (id),
        device_name TEXT NOT NULL, expires_at INTEGER NOT NULL) WITHOUT ROWID;
      CREATE TABLE IF NOT EXISTS google_links (
        email TEXT PRIMARY KEY, account INTEGER NOT NULL REFERENCES accounts (id)) WITHOUT ROWID;
      CREATE TABLE IF NOT EXISTS phone_reviews (
        account INTEGER PRIMARY KEY REFERENCES accounts (id), id TEXT NOT NULL, phone TEXT NOT NULL)`);
    if (!database.one('SELECT id FROM accounts')) for (const account of sampleAccounts) this._add(account);
  }

  /** Whose request it is, or nothing for a guest and for a token that is no longer good. */
  find(request: ShopRequest): SignedIn | undefined {
    return this.findToken(request.bearer);
  }

  /** The same for a token that came another way, such as with a websocket. */
  findToken(token: string): SignedIn | undefined {
    const row = this._database.one(
      'SELECT id, account FROM account_sessions WHERE token_digest = ? AND expires_at > ?',
      digest(token),
      this._clock.now(),
    );
    return row && { accountId: Number(row.account), sessionId: String(row.id) };
  }

  /** For routes that belong to an account: refuses everybody who is not signed in. */
  require(request: ShopRequest): SignedIn {
    const found = this.find(request);
    if (!found) throw new BadRequest(401, 'session_expired');
    return found;
  }

  /** For the back office: refuses everybody who does not administer that part of the shop. */
  requireAdministrator(request: ShopRequest, capability: string): SignedIn {
    const found = this.require(request);
    const { accountId } = found;
    if (this.capabilities(accountId)[capability] !== true || this.state(accountId).status !== 'active')
      throw new BadRequest(403, 'not_an_administrator');
    return found;
  }

  /** Everybody whom the shop knows. */
  get all(): JsonObject[] {
    return this._database.all('SELECT * FROM accounts').map((row) => ({
      account: Number(row.id),
      name: read(row, 'profile').display_name ?? '',
      phone: typeof row.phone === 'string' ? row.phone : null,
      state: read(row, 'state').status ?? '',
      administers: Object.keys(read(row, 'capabilities')).length > 0,
    }));
  }

  byPhone(phone: string): number | undefined {
    const id = this._database.one('SELECT id FROM accounts WHERE phone = ?', phone)?.id;
    return id === undefined ? undefined : Number(id);
  }

  byGoogle(email: string): number | undefined {
    const id = this._database.one('SELECT account AS id FROM google_links WHERE email = ?', email)?.id;
    return id === undefined ? undefined : Number(id);
  }

  /** Whether somebody has given this address, however they sign in. */
  knowsEmail(email: string): boolean {
    const sql = "SELECT id FROM accounts WHERE json_extract(profile, '$.email') = ?";
    return this._database.one(sql, email) !== undefined;
  }

  /** From now on the account can be opened with this Google account. */
  linkGoogle(accountId: number, email: string): void {
    this._database.run(
      'INSERT OR REPLACE INTO google_links (email, account) VALUES (?, ?)',
      email,
      accountId,
    );
    this._identify(accountId, { google_linked: true });
  }

  /** From now on the account can be opened with this phone. */
  linkPhone(accountId: number, phone: string): JsonObject {
    this._database.run('UPDATE accounts SET phone = ? WHERE id = ?', phone, accountId);
    this.review(accountId, undefined);
    return this._identify(accountId, { phone_verified: true, requires_phone_verification: false });
  }

  /** The verified phone of another account about which this shopper must decide. */
  reviewed(accountId: number): { readonly id: string; readonly phone: string } | undefined {
    const row = this._database.one('SELECT id, phone FROM phone_reviews WHERE account = ?', accountId);
    return row && { id: String(row.id), phone: String(row.phone) };
  }

  review(accountId: number, phone: string | undefined, id: string = randomUUID()): void {
    this._database.run('DELETE FROM phone_reviews WHERE account = ?', accountId);
    if (phone === undefined) return;
    this._database.run(
      'INSERT INTO phone_reviews (account, id, phone) VALUES (?, ?, ?)',
      accountId,
      id,
      phone,
    );
  }

  /** Opens an account for a phone that has none. */
  create(phone: string, displayName: string): number {
    const newest = Number(this._database.one('SELECT max(id) AS id FROM accounts')?.id ?? 100);
    const [firstName = '', ...lastNames] = displayName.split(' ');
    return this._add({ id: newest + 1, phone, firstName, lastName: lastNames.join(' '), email: '' });
  }

  /**
   * Makes one account of two: the ways to sign in and what the target's profile lacks go over to it. The source
   * can't be opened any more.
   */
  absorb(source: number, target: number): void {
    const profile = this.profile(target);
    this.updateProfile(target, filledProfile(profile, this.profile(source)));
    this._database.run('UPDATE google_links SET account = ? WHERE account = ?', target, source);
    this._identify(target, { google_linked: true });
    this._database.run('DELETE FROM account_sessions WHERE account = ?', source);
    this.review(source, undefined);
    this.setState(source, { status: 'merged' });
  }

  /** Signs in a device; its answer is the one that every road of signing in ends with. */
  signIn(accountId: number, deviceName: unknown): JsonObject {
    const token = randomBytes(32).toString('base64url');
    const sessionId = randomUUID();
    const expiresAt = this._clock.now() + sessionDays * 86_400_000;
    this._database.run(
      'INSERT INTO account_sessions (id, token_digest, account, device_name, expires_at) VALUES (?, ?, ?, ?, ?)',
      sessionId,
      digest(token),
      accountId,
      typeof deviceName === 'string' ? deviceName.slice(0, 100) : '',
      expiresAt,
    );
    return {
      registered: true,
      token_type: 'Bearer',
      access_token: token,
      session_id: sessionId,
      expires_at: instantText(expiresAt),
      profile: this.profile(accountId),
    };
  }

  /**
   * The same session however often a proof, such as a code, comes. Tokens are not stored, so that after a restart
   * of the shop another session takes its place.
   */
  signInOnce(proof: string, accountId: number, deviceName: unknown): JsonObject {
    const known = this._answers.get(proof);
    const former = this._proofs.get(proof)?.sessionId ?? '';
    const isOpen = this._database.one('SELECT id FROM account_sessions WHERE id = ?', former) !== undefined;
    if (known && isOpen) return known;
    this.signOut(accountId, former);
    const answer = this.signIn(accountId, deviceName);
    this._answers.set(proof, answer);
    this._proofs.set(proof, { sessionId: String(answer.session_id) });
    return answer;
  }

  sessions({ accountId, sessionId }: SignedIn): JsonObject[] {
    const rows = this._database.all(
      'SELECT id, device_name FROM account_sessions WHERE account = ? AND expires_at > ?',
      accountId,
      this._clock.now(),
    );
    return rows.map((row) => ({
      id: String(row.id),
      device_name: String(row.device_name),
      current: row.id === sessionId,
    }));
  }

  /** Signs out one device of the account; true when it was signed in. */
  signOut(accountId: number, sessionId: string): boolean {
    const { changes } = this._database.run(
      'DELETE FROM account_sessions WHERE account = ? AND id = ?',
      accountId,
      sessionId,
    );
    return changes > 0;
  }

  profile(accountId: number): JsonObject {
    return { ...read(this._account(accountId), 'profile'), ...profileAddressSchema };
  }

  /** Writes some members of the profile. */
  updateProfile(accountId: number, changes: JsonObject): JsonObject {
    const profile = { ...read(this._account(accountId), 'profile'), ...changes };
    this._database.run('UPDATE accounts SET profile = ? WHERE id = ?', JSON.stringify(profile), accountId);
    return this.profile(accountId);
  }

  capabilities(accountId: number): JsonObject {
    return read(this._account(accountId), 'capabilities');
  }

  /** "active", or how and until when the account is suspended. */
  state(accountId: number): JsonObject {
    return read(this._account(accountId), 'state');
  }

  setState(accountId: number, state: JsonObject): void {
    this._database.run('UPDATE accounts SET state = ? WHERE id = ?', JSON.stringify(state), accountId);
  }

  private _identify(accountId: number, changes: JsonObject): JsonObject {
    const identity = { ...objectMap(this.profile(accountId).identity), ...changes };
    return this.updateProfile(accountId, { identity });
  }

  private _account(id: number): Row {
    const row = this._database.one('SELECT * FROM accounts WHERE id = ?', id);
    if (!row) throw new BadRequest(404, 'account_not_found');
    return row;
  }

  private _add(account: SampleAccount): number {
    this._database.run(
      'INSERT INTO accounts (id, phone, profile, capabilities, state) VALUES (?, ?, ?, ?, ?)',
      account.id,
      account.phone ?? null,
      JSON.stringify(newProfile(account)),
      JSON.stringify(account.capabilities ?? {}),
      JSON.stringify(account.suspension ?? { status: 'active' }),
    );
    if (account.googleLinked) this.linkGoogle(account.id, account.email);
    if (account.phoneInReview) this.review(account.id, account.phoneInReview);
    return account.id;
  }
}

function newProfile({
  id,
  phone,
  firstName,
  lastName,
  email,
  googleLinked = false,
  address = {},
}: SampleAccount): JsonObject {
  const billing = {
    first_name: firstName,
    last_name: lastName,
    phone: phone?.replace('+98', '0') ?? '',
    email,
  };
  return {
    id,
    display_name: `${firstName} ${lastName}`.trim(),
    first_name: firstName,
    last_name: lastName,
    email,
    billing: { ...billing, ...address },
    shipping: {},
    address_locations: { billing: null, shipping: null },
    identity: {
      phone_verified: phone !== undefined,
      requires_phone_verification: phone === undefined,
      google_linked: googleLinked,
      email_masked: email.replace(/^(.).*@/, '$1***@'),
    },
  };
}

const addressKeys = ['country', 'state', 'city', 'address_1', 'address_2', 'postcode'];

/** What a profile takes over of another one: only what it lacks, and an address as a whole. */
function filledProfile(profile: JsonObject, other: JsonObject): JsonObject {
  const points = objectMap(profile.address_locations);
  const changes: JsonObject = {};
  for (const section of ['billing', 'shipping']) {
    const [own, more] = [objectMap(profile[section]), objectMap(other[section])];
    const hasAddress = addressKeys.some((key) => own[key]);
    const lacking = Object.keys(more).filter(
      (key) => !own[key] && !(hasAddress && addressKeys.includes(key)),
    );
    changes[section] = { ...own, ...Object.fromEntries(lacking.map((key) => [key, more[key] ?? ''])) };
    if (!hasAddress) points[section] = objectMap(other.address_locations)[section] ?? null;
  }
  const names = ['display_name', 'first_name', 'last_name', 'email'].filter((key) => !profile[key]);
  return {
    ...changes,
    ...Object.fromEntries(names.map((key) => [key, other[key] ?? ''])),
    address_locations: points,
  };
}

export function digest(token: string): string {
  return createHash('sha256').update(token).digest('hex');
}

function read(row: Row, column: string): JsonObject {
  return objectMap(JSON.parse(String(row[column])));
}
