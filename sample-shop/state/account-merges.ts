/*
 * Joins one shopper's account into the account that holds a proven phone number. `plan` checks the
 * session's proofs and stores what the shopper was shown; `merge` takes that plan back, checks it
 * again and either moves the belongings or records a refusal. Both results become a row in
 * `account_merges` under the operation id, and every later question about that id is answered from
 * the row.
 */
import { createHash, randomUUID } from 'node:crypto';
import { instantText } from '../../app/base/instant.ts';
import { type JsonObject, objectMap } from '../../app/base/json.ts';
import { BadRequest } from '../http/shop-request.ts';
import { isStranger } from '../http/stranger.ts';
import type { Shop } from '../shop.ts';
import { digest, type SignedIn } from './accounts.ts';
import { PassingRecords } from './passing-records.ts';
import type { Row } from './shop-database.ts';

/** A plan that was shown to the shopper. */
interface ShownPlan {
  readonly account: number;
  readonly target: number;
  /**
   * Hash of the content shown with the plan; the client has to send it back with its consent.
   */
  readonly revision: string;
  readonly expiresAt: number;
}

/** Which account may be joined to which, or why not. */
type Pair = { readonly target: number } | { readonly blocker: string };

/**
 * Ten minutes, in the milliseconds of the shop's clock.
 */
const planLife = 600_000;
/** So long the token of the merged account still reads the outcome. */
const recoveryLife = 900_000;
/** Everything that belongs to one account and simply goes over to another. */
const belongings = [
  'orders',
  'notifications',
  'support_tickets',
  'custom_requests',
  'request_uploads',
  'saved_addresses',
];
/**
 * Each statement takes the account as its one parameter. Favorites are a JSON list in a row, so
 * list lengths are summed; a sum over no rows is NULL, which `coalesce` turns into 0.
 */
const counted = {
  orders: 'SELECT count(*) AS n FROM orders WHERE account = ?',
  requests: 'SELECT count(*) AS n FROM custom_requests WHERE account = ?',
  tickets: 'SELECT count(*) AS n FROM support_tickets WHERE account = ?',
  favorites: 'SELECT coalesce(sum(json_array_length(items)), 0) AS n FROM favorites WHERE account = ?',
} as const;

/**
 * Merges two accounts, idempotent by operation id. An operation whose outcome is asked for before it has arrived is
 * refused for good, so that the answer stays true.
 */
export class AccountMerges {
  private readonly _shop: Shop;
  private readonly _plans: PassingRecords<ShownPlan>;

  constructor(shop: Shop) {
    this._shop = shop;
    this._plans = new PassingRecords(shop.database, shop.clock, 'merge-plans');
    // A refused operation fills only `id` and `refusal`. A merged one leaves `refusal` NULL, by
    // which `_outcome` tells the two apart.
    shop.database.define(`CREATE TABLE IF NOT EXISTS account_merges (
      id TEXT PRIMARY KEY, refusal TEXT, source INTEGER, target INTEGER, source_token TEXT, device TEXT,
      needs_login INTEGER NOT NULL DEFAULT 0, merged_at INTEGER) WITHOUT ROWID`);
  }

  /** What would happen if the signed-in account were merged, and what is missing until then. */
  plan({ accountId, sessionId }: SignedIn): JsonObject {
    const { accounts, clock, proofs } = this._shop;
    const kinds = ['google', 'phone'] as const;
    // Keeps the order of `kinds`: place 0 is Google, place 1 the phone. With only the phone
    // proven, `required_proofs` is `['google']` and `proof_until` has an entry for `phone` alone.
    const held = kinds.map((kind) => proofs.held(sessionId, kind));
    // This number is for showing and may come from the account itself. The target of a merge is
    // found by `_pair`, from a phone proof that is still held.
    const phone = proofs.last(sessionId, 'phone')?.subject ?? accounts.reviewed(accountId)?.phone;
    const known: JsonObject = {
      required_proofs: kinds.filter((_, place) => !held[place]),
      proof_until: Object.fromEntries(
        kinds.flatMap((kind, place) => {
          const proof = held[place];
          return proof ? [[kind, instantText(proof.until)]] : [];
        }),
      ),
      phone: phone ?? null,
      survivor: { phone_masked: phone ? masked(phone) : null, has_privileged_access: false },
      conflicts: [],
      blockers: [],
    };
    // The target cannot be known before the phone is proven, so only the source is checked here.
    // An account that may not be merged is told so now, before the shopper goes through proofs
    // that would not help.
    if (!held[0] || !held[1]) {
      const blocker = this._sourceBlocker(accountId);
      return blocker
        ? { ...known, status: 'blocked', blockers: [blocker] }
        : { ...known, status: 'proof_required' };
    }
    const pair = this._pair({ accountId, sessionId });
    if ('blocker' in pair) return { ...known, status: 'blocked', blockers: [pair.blocker] };

    const { target } = pair;
    // The revision is the hash of this object's JSON, so another count, such as 3 orders in place
    // of 2, gives a new plan another revision. The order of the keys counts too.
    const content = {
      source_user_id: accountId,
      target_user_id: target,
      survivor: {
        phone_masked: masked(phone ?? ''),
        has_privileged_access: Object.values(accounts.capabilities(target)).includes(true),
      },
      records: { source: this._count(accountId), target: this._count(target) },
    };
    const plan = {
      account: accountId,
      target,
      revision: createHash('sha256').update(JSON.stringify(content)).digest('hex'),
      expiresAt: clock.now() + planLife,
    };
    const id = randomUUID();
    this._plans.set(id, plan);
    // Taken after the plan is stored: the switch adds a conflict to this answer and leaves the
    // plan as it is.
    const hasConflict = this._shop.switches.take('merge_conflict');
    return {
      ...known,
      ...content,
      status: 'review_required',
      plan_id: id,
      revision: plan.revision,
      expires_at: instantText(plan.expiresAt),
      choices: { cart: ['combine'], addresses: ['keep_target_fill_empty'] },
      conflicts: hasConflict
        ? [{ message: 'یکی از سفارش‌ها در حال پرداخت است. پس از پایان آن دوباره بررسی کنید.' }]
        : [],
    };
  }

  /** Merges, or says what has become of the same operation. */
  merge(
    operationId: string,
    signedIn: SignedIn | undefined,
    token: string,
    body: JsonObject,
  ): JsonObject | undefined {
    // The lookup, the check, the moves and the record share one transaction, so moved belongings
    // and the row that tells of them go together.
    return this._shop.database.transaction(() => {
      const known = this._find(operationId);
      // Comes before the check for a session, because a repeat may arrive with nothing but the
      // merged account's token. A new operation without a session writes nothing.
      if (known) return this._outcome(known, signedIn, token);
      if (!signedIn) return undefined;
      const plan = this._plans.get(String(body.plan_id));
      // Worked out afresh, since a proof may have run out or the target may have been closed after
      // the plan was shown.
      const current = this._pair(signedIn);
      // All conditions must hold at once. A plan made at clock 0 is good up to 599,999 and refused
      // from 600,000 on. A failed check is recorded under the operation id, so another try needs a
      // new id.
      const isCurrent =
        plan !== undefined &&
        'target' in current &&
        plan.account === signedIn.accountId &&
        plan.target === current.target &&
        plan.revision === body.revision &&
        plan.expiresAt > this._shop.clock.now() &&
        body.consent === true;
      if (isCurrent) this._join(operationId, signedIn, plan.target, token, body.device_name);
      else
        this._refuse(operationId, 'اطلاعات حساب‌ها تغییر کرده است. موارد تازه را بررسی و دوباره تأیید کنید.');
      return this.outcome(operationId, signedIn, token);
    });
  }

  /** What has become of an operation; nothing for somebody whom it does not concern. */
  outcome(operationId: string, signedIn: SignedIn | undefined, token: string): JsonObject | undefined {
    if (!this._find(operationId)) {
      // Nothing is written in this case, so the id stays free and a merge that arrives later can
      // still use it.
      if (isStranger || this._shop.switches.take('merge_unknown'))
        throw new BadRequest(404, 'unknown_operation');
      this._refuse(
        operationId,
        'این درخواست به فروشگاه نرسیده بود و چیزی تغییر نکرده است. دوباره بررسی کنید.',
      );
    }
    return this._outcome(this._find(operationId) ?? {}, signedIn, token);
  }

  private _outcome(row: Row, signedIn: SignedIn | undefined, token: string): JsonObject | undefined {
    const { accounts, clock } = this._shop;
    const operation = { operation_id: String(row.id) };
    if (row.refusal !== null) {
      return { ...operation, operation_status: 'rejected', message: String(row.refusal) };
    }
    const target = Number(row.target);
    const isTarget = signedIn?.accountId === target;
    // The merged account's token is recognised by its digest, which `_join` stored. After a merge
    // at 1,000,000 it reads the outcome up to 1,899,999, whereas the surviving account has no such
    // limit.
    const isSource = row.source_token === digest(token) && Number(row.merged_at) + recoveryLife > clock.now();
    if (!isTarget && !isSource) return undefined;
    const merged = {
      ...operation,
      status: 'merged',
      operation_status: 'accepted',
      merge: { source_user_id: Number(row.source), target_user_id: target },
    };
    if (isTarget) return { ...merged, profile: accounts.profile(target) };
    // Decided when the accounts were merged and kept in the row, so a repeat gets the same demand
    // and no session.
    if (row.needs_login) return { ...merged, requires_target_login: true, profile: {} };
    // The key is built from the operation id and is therefore the same for each repeat.
    const { access_token, session_id, expires_at, profile } = objectMap(
      accounts.signInOnce(`merge ${row.id}`, target, row.device),
    );
    return { ...merged, profile, access_token, session_id, expires_at } as JsonObject;
  }

  /**
   * Runs inside the transaction of `merge`. Rows of the listed tables just change their account;
   * carts, favorites and viewed products may exist on both sides and have to be combined.
   */
  private _join(id: string, signedIn: SignedIn, target: number, token: string, device: unknown): void {
    const { accounts, carts, database, events, switches, clock } = this._shop;
    const { accountId: source } = signedIn;
    for (const table of belongings) {
      // SQL cannot bind a table name, so it comes from the fixed list above; the account ids are
      // bound.
      database.run(`UPDATE ${table} SET account = ? WHERE account = ?`, target, source);
    }
    carts.claim(carts.ofAccount(target), carts.ofAccount(source));
    this._joinFavorites(source, target);
    // A product that both accounts have viewed keeps the later time: 100 for the target and 250
    // for the source give 250. SQLite needs the `WHERE` here, as it would otherwise read `ON
    // CONFLICT` after a `SELECT` as a join condition.
    database.run(
      `INSERT INTO viewed_products (account, product, viewed_at)
       SELECT ?, product, viewed_at FROM viewed_products WHERE account = ?
       ON CONFLICT DO UPDATE SET viewed_at = max(viewed_at, excluded.viewed_at)`,
      target,
      source,
    );
    accounts.absorb(source, target);
    // Stores the digest in place of the token itself, which is enough for the comparison in
    // `_outcome`.
    database.run(
      `INSERT INTO account_merges (id, source, target, source_token, device, needs_login, merged_at)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
      id,
      source,
      target,
      digest(token),
      typeof device === 'string' ? device : '',
      switches.take('merge_needs_login') ? 1 : 0,
      clock.now(),
    );
    for (const kind of ['profile.updated', 'favorites.updated', 'history.updated'] as const) {
      events.publish(kind, {}, { account: target });
    }
  }

  private _joinFavorites(source: number, target: number): void {
    const { database } = this._shop;
    const read = (account: number) =>
      database.one('SELECT items, revision FROM favorites WHERE account = ?', account);
    const items = (row: Row | undefined) => JSON.parse(String(row?.items ?? '[]')) as number[];
    const own = read(target);
    // The target's favorites come first and the `Set` drops repeats: `[1,2]` and `[2,3]` become
    // `[1,2,3]`. A target without a row counts as an empty list at revision 0, so its first row
    // gets revision 1.
    database.run(
      'INSERT OR REPLACE INTO favorites (account, items, revision) VALUES (?, ?, ?)',
      target,
      JSON.stringify([...new Set([...items(own), ...items(read(source))])]),
      Number(own?.revision ?? 0) + 1,
    );
  }

  /**
   * The id is the primary key, so a second row for it would fail; both callers look for the
   * operation first.
   */
  private _refuse(id: string, message: string): void {
    this._shop.database.run('INSERT INTO account_merges (id, refusal) VALUES (?, ?)', id, message);
  }

  private _find(id: string): Row | undefined {
    return this._shop.database.one('SELECT * FROM account_merges WHERE id = ?', id);
  }

  /** Only an account that was opened with Google alone can go into another one. */
  private _sourceBlocker(source: number): string | undefined {
    const identity = objectMap(this._shop.accounts.profile(source).identity);
    // A missing `phone_verified` counts as no phone, but `google_linked` must be exactly `true`.
    if (identity.phone_verified !== true && identity.google_linked === true) return undefined;
    return 'این حساب شماره همراه دارد و خودش باقی می‌ماند. برای ادغام، با حساب Google دیگرتان وارد شوید.';
  }

  private _pair({ accountId, sessionId }: SignedIn): Pair {
    const { accounts, proofs } = this._shop;
    const blocker = this._sourceBlocker(accountId);
    if (blocker) return { blocker };
    const phone = proofs.held(sessionId, 'phone')?.subject;
    const target = phone === undefined ? undefined : accounts.byPhone(phone);
    // A phone that leads back to the signed-in account is treated like one without an account,
    // since there is nothing else to merge into.
    if (target === undefined || target === accountId) return { blocker: 'این شماره حسابی در فروشگاه ندارد.' };
    if (accounts.state(target).status !== 'active') {
      return { blocker: 'حساب این شماره فعلاً بسته است. با پشتیبانی گفت‌وگو کنید.' };
    }
    return { target };
  }

  private _count(account: number): JsonObject {
    const { carts, database } = this._shop;
    const counts = Object.entries(counted).map(([kind, sql]) => [
      kind,
      Number(database.one(sql, account)?.n ?? 0),
    ]);
    return {
      cart_lines: carts.quantities(carts.ofAccount(account)).size,
      ...Object.fromEntries(counts),
      drafts: 0,
    };
  }
}

/**
 * Hides the three digits before the last four: `+989123456789` becomes `+98912***6789`. The
 * pattern fits only `+98` followed by ten characters.
 */
function masked(phone: string): string {
  return phone.replace(/^(\+98...)...(....)$/, '$1***$2');
}
