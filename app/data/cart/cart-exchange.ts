import { fitsHeader } from '../../base/fits-header.ts';
import {
  isFilledObject,
  isJsonObject,
  type JsonObject,
  type JsonValue,
  objectList,
} from '../../base/json.ts';
import { requestUuid } from '../../base/uuid.ts';
import { mergeProductPresentationSnapshot } from '../../domain/merge-product-presentation-snapshot.ts';
import { Product } from '../../domain/product.ts';
import type { Account } from '../session/account.ts';
import { AuthFailure, publicBrowsingMessage } from '../session/auth-failure.ts';
import { hasStatus, isForgotten } from '../shop-failures.ts';
import { type CartFlight, type CartRecord, rowId } from './cart-record.ts';
import { type CartRecords, guest } from './cart-records.ts';
import type { CartSnapshots } from './cart-snapshots.ts';
import type { ProductIndex } from './product-index.ts';

/** What the cart asks of the session. */
type CartAccount = Pick<Account, 'hasAccount' | 'accountId' | 'isMiniApp' | 'request'>;

interface CartReply {
  readonly body: JsonObject;
  /** The catalog's generation when the question was asked. */
  readonly catalogGeneration: number;
}

/** Statuses by which the shop rejects a whole batch: none of it has counted. */
const rejected = [400, 413, 422];

/**
 * Synchronises one owner's cart with the shop. The operation id of a batch is its idempotency key: the batch is stored
 * before it is sent, and repeated unchanged until it is answered, so that it counts once.
 */
export class CartExchange {
  private readonly _auth: CartAccount;
  private readonly _records: CartRecords;
  private readonly _snapshots: CartSnapshots;
  private readonly _productIndex: ProductIndex;
  private _isOvertaken = false;

  constructor(auth: CartAccount, records: CartRecords, snapshots: CartSnapshots, productIndex: ProductIndex) {
    this._auth = auth;
    this._records = records;
    this._snapshots = snapshots;
    this._productIndex = productIndex;
  }

  /** The last answer may be stale: products have changed while it was on its way. */
  get isOvertaken(): boolean {
    return this._isOvertaken;
  }

  /** Sends a request with the owner's cart token. An answer that comes after a change of account is dropped. */
  async call(
    owner: string,
    method: string,
    path: string,
    body?: JsonValue,
    token = this._records.of(owner).token,
  ): Promise<CartReply> {
    this._checkOwner(owner);
    const { generation: catalogGeneration } = this._snapshots;
    if (this._auth.isMiniApp) {
      throw new AuthFailure(403, publicBrowsingMessage, { code: 'miniapp_ordinary_authority_denied' });
    }
    const answer = await this._auth.request(method, path, {
      authenticated: owner !== guest,
      extraHeaders: tokenHeader(token),
      ...(body !== undefined && { body }),
    });
    this._checkOwner(owner);
    return { body: answer, catalogGeneration };
  }

  /** Merges the guest's cart into the account that has signed in. */
  async claimGuest(owner: string): Promise<void> {
    const record = this._records.of(guest);
    // A cart that is on its way to one account never goes to another.
    if (record.claimOwner !== undefined && record.claimOwner !== owner) return;
    if (record.token === undefined && record.pending.size === 0) return;
    await this._settleGuest(record);
    this._checkOwner(owner); // whoever has left by now gets no claim on the cart
    record.claimId ??= requestUuid();
    record.claimOwner = owner;
    await this._records.save();
    this._checkOwner(owner);
    const account = this._records.of(owner);
    try {
      const body = await this._auth.request('POST', '/cart/claim', {
        body: { operation_id: record.claimId },
        extraHeaders: tokenHeader(record.token),
      });
      this._accept(account, { body, catalogGeneration: 0 });
      for (const [id, edit] of record.edits) {
        const { product, quantity, base_quantity } = edit;
        // A quantity that waits in the account knows nothing of the pieces that have just moved there.
        const baseQuantity = account.edits.has(id) ? 0 : base_quantity;
        account.changeUnseen({ product: new Product({ ...product, id }), quantity, baseQuantity });
      }
    } catch (error) {
      if (!isForgotten(error)) throw error;
      await this.syncOwner(owner);
      account.addMissing(record.additions);
    }
    this._records.reset(guest);
    await this._records.save();
  }

  /** Before a claim the shop must know the whole cart, batch by batch. Edits that stay in it go on in the account's. */
  private async _settleGuest(record: CartRecord): Promise<void> {
    try {
      do await this.syncOwner(guest);
      while (record.isWaiting && record.conflicts.length === 0);
      if (record.isWaiting) throw new AuthFailure(409, 'سبد مهمان هنوز نیاز به هماهنگی دارد.');
    } catch (error) {
      // The shopper, who is signed in, could not undo what the shop never takes from the guest.
      const isRejected = hasStatus(error, ...rejected) && !record.flight;
      // An earlier claim may have counted, and have ended the guest's cart.
      const isClaimed = isForgotten(error) && record.claimId !== undefined;
      if (!isRejected && !isClaimed) throw error;
    }
  }

  /** Sends what waits, one batch at a time, and takes what the shop says; nothing while there are conflicts. */
  async syncOwner(owner: string): Promise<void> {
    const record = this._records.of(owner);
    this._isOvertaken = false;
    if (record.conflicts.length > 0) return;
    if (this._auth.isMiniApp && record.flight) await this._refuseFlight(record, record.flight);
    try {
      await this._syncRecord(owner, record);
    } catch (error) {
      if (!record.token || record.claimId || !isForgotten(error)) throw error;
      const reply = await this._open(owner);
      // Of a guest's lines this device has the only copy. Those of an account are what the shop now says.
      if (owner === guest) {
        record.pending = record.additions;
        record.flight = undefined; // its lines are among them, but for what she has removed since
      }
      this._accept(record, reply);
      // A batch of the account may have counted: it is repeated unchanged.
      if (!record.flight) record.settle(true);
      await this._syncRecord(owner, record);
    }
  }

  /** Asks for a cart without a token, which comes with the answer. */
  private async _open(owner: string): Promise<CartReply> {
    const reply = await this.call(owner, owner === guest ? 'POST' : 'GET', '/cart', undefined, '');
    const { cart_token: token } = reply.body;
    if (typeof token !== 'string' || token === '') throw new AuthFailure(502, 'پاسخ سبد معتبر نیست.');
    return reply;
  }

  private async _syncRecord(owner: string, record: CartRecord): Promise<void> {
    const isNew = record.token === undefined;
    if (isNew) {
      this._accept(record, await this._open(owner));
      await this._records.save();
    }
    if (!record.flight) {
      if (!isNew) this._accept(record, await this.call(owner, 'GET', '/cart'));
      record.depart(requestUuid());
      await this._records.save();
    }
    if (!record.flight) return;
    await this._deliver(owner, record, record.flight);
    await this._records.save();
  }

  private async _deliver(owner: string, record: CartRecord, flight: CartFlight): Promise<void> {
    await this._records.ensureSaved();
    const { operationId, baseRevision, items } = flight;
    const batch = { operation_id: operationId, base_revision: baseRevision, items: [...items] };
    try {
      const reply = await this.call(owner, 'PATCH', '/cart', batch);
      if (!Array.isArray(reply.body.items)) {
        throw new AuthFailure(502, 'تغییر سبد هنوز تأیید نشده است.');
      }
      this._accept(record, reply);
      record.flight = undefined;
    } catch (error) {
      if (!(error instanceof AuthFailure)) throw error;
      if (hasStatus(error, ...rejected)) record.returned();
      if (error.status !== 409) throw error;
      const { cart, conflicts } = error.body;
      this._accept(record, { body: isFilledObject(cart) ? cart : error.body, catalogGeneration: 0 });
      record.conflicts = objectList(conflicts);
      if (record.conflicts.length === 0) throw error;
    }
  }

  /** A hosted mini-app may not finish what an ordinary session has begun. */
  private async _refuseFlight(record: CartRecord, flight: CartFlight): Promise<never> {
    record.conflicts = flight.items.map(({ id = null, quantity = null, base_quantity = null }) => ({
      id,
      base_quantity,
      requested_quantity: quantity,
      current_quantity: 'نیاز به بررسی',
    }));
    await this._records.save();
    throw new AuthFailure(409, 'تغییرات سبد به نشست قبلی تعلق دارند.');
  }

  private _accept(record: CartRecord, { body, catalogGeneration }: CartReply): void {
    const rows = record.accept(body, (row) => this._snapshots.catalogRow(row, catalogGeneration));
    const news = rows.filter((row) => !this._snapshots.hasChanged(rowId(row), catalogGeneration));
    this._isOvertaken = news.length < rows.length;
    this._learnFrom(news);
  }

  /** A cart knows the price and the stock of its products, but not all their photos and texts. */
  private _learnFrom(rows: readonly JsonObject[]): void {
    const products = rows.map(({ product }) => new Product(isJsonObject(product) ? product : {}));
    this._productIndex.remember(
      products
        .filter(({ id }) => id > 0)
        .map((product) => {
          const known = this._productIndex.get(product.id);
          if (!known) return product;
          const json = mergeProductPresentationSnapshot(known.json, product.json);
          return json === known.json ? known : new Product(json);
        }),
    );
  }

  private _checkOwner(owner: string): void {
    if (owner === guest || (this._auth.hasAccount && String(this._auth.accountId) === owner)) return;
    throw new AuthFailure(401, 'نشست سبد تغییر کرده است.');
  }
}

/** A name that no header can carry is that of a cart which nobody can ask for: it counts as forgotten. */
function tokenHeader(token: string | undefined): Record<string, string> {
  if (!token) return {};
  if (!fitsHeader(token)) throw new AuthFailure(404, 'سبد پیدا نشد.');
  return { 'X-Zelvora-Cart': token };
}
