import { FormatError } from '../../base/errors.ts';
import {
  isJsonObject,
  type JsonObject,
  type JsonValue,
  objectMap,
  parseObject,
  textForm,
} from '../../base/json.ts';
import { encodeQuery } from '../../base/uri.ts';
import { requestUuid } from '../../base/uuid.ts';
import { NotStored } from '../../data/not-stored.ts';
import type { Account } from '../../data/session/account.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { neverArrived } from '../../data/shop-failures.ts';
import type { SecureStore } from '../../platform/platform.ts';
import { isRefusedWrite } from './address-failure.ts';
import { SavedAddress } from './saved-address.ts';
import { SavedAddressList } from './saved-address-list.ts';

const book = '/account/addresses';

/** Single flight: the running write of each account, by the key of its journal. */
const writes = new Map<string, Promise<unknown>>();

/**
 * Client of the account's address book, bound to the session in which it is made. A write is journaled with its
 * idempotency key before it is sent, and stays there until the shop has told its outcome. Until then no other write
 * starts.
 */
export class SavedAddressRepository {
  private readonly _auth: Account;
  private readonly _vault: Pick<SecureStore, 'read' | 'write' | 'delete'>;
  private readonly _session: string | undefined;
  private readonly _owner: number;

  constructor(auth: Account, vault: Pick<SecureStore, 'read' | 'write' | 'delete'>) {
    this._auth = auth;
    this._vault = vault;
    this._session = auth.sessionIdentity;
    this._owner = auth.accountId;
  }

  async list(): Promise<SavedAddressList> {
    return new SavedAddressList(await this._request('GET', book));
  }

  /** The fields of an address in a country, or in the shop's own when none is given. */
  schema(country?: string): Promise<JsonObject> {
    const query = country === undefined ? '' : `?${encodeQuery([['country', country]])}`;
    return this._request('GET', `${book}/schema${query}`);
  }

  /** Adds an address, or changes the given one. Like every write it gives the address as the shop now has it. */
  save(
    list: SavedAddressList,
    address: SavedAddress | undefined,
    values: JsonObject,
  ): Promise<SavedAddress | undefined> {
    return address
      ? this._begin('PATCH', `${book}/${address.id}`, { base_revision: address.revision, address: values })
      : this._begin('POST', book, { base_revision: list.revision, address: values, default_for: [] });
  }

  remove(address: SavedAddress): Promise<SavedAddress | undefined> {
    return this._begin('DELETE', `${book}/${address.id}`, { base_revision: address.revision });
  }

  setDefault(list: SavedAddressList, address: SavedAddress, kind: string): Promise<SavedAddress | undefined> {
    return this._begin('POST', `${book}/defaults`, {
      base_revision: list.revision,
      billing_id: kind === 'billing' ? address.id : (list.defaults.billing_id ?? null),
      shipping_id: kind === 'shipping' ? address.id : (list.defaults.shipping_id ?? null),
    });
  }

  /** Finds out what has become of the recorded write; one that the shop never received is sent again. */
  recover(): Promise<SavedAddress | undefined> {
    return this._exclusive(async () => {
      const record = await this.pending();
      if (isEmpty(record)) return undefined;
      const id = operationId(record);
      let receipt: JsonObject;
      try {
        receipt = await this._request('GET', `${book}/operations/${id}`);
      } catch (error) {
        if (neverArrived(error)) return this._send(record);
        throw error;
      }
      return this._settle(receipt, id);
    });
  }

  /** The record of the write whose outcome is open; empty when there is none, or only what nobody could send. */
  async pending(): Promise<JsonObject> {
    this._checkOwner();
    const text = await this._vault.read(this._key);
    this._checkOwner();
    const record = parseObject(text ?? undefined);
    return isOperation(record) ? record : {};
  }

  private get _key(): string {
    return `zelvora.saved-address-operation.${this._owner}`;
  }

  /** Nothing is asked, sent or stored for anybody but the account of this very sign-in. */
  private _checkOwner(): void {
    const { sessionIdentity, mergeNeedsRecovery, accountId } = this._auth;
    const isOwner =
      this._owner >= 1 &&
      this._session !== undefined &&
      sessionIdentity === this._session &&
      !mergeNeedsRecovery &&
      accountId === this._owner;
    if (!isOwner) throw new AuthFailure(401, 'دوباره وارد حساب شوید.');
  }

  private async _request(method: string, path: string, body?: JsonValue): Promise<JsonObject> {
    this._checkOwner();
    try {
      return await this._auth.request(method, path, body === undefined ? {} : { body });
    } finally {
      // Also before a failure is told: it belongs to the session that asked.
      this._checkOwner();
    }
  }

  private async _exclusive<T>(action: () => Promise<T>): Promise<T> {
    this._checkOwner();
    const key = this._key;
    if (writes.has(key)) throw new AuthFailure(409, 'ذخیره دیگری در حال انجام است.');
    const running = action();
    writes.set(key, running);
    try {
      return await running;
    } finally {
      writes.delete(key);
    }
  }

  private _begin(method: string, path: string, fields: JsonObject): Promise<SavedAddress | undefined> {
    return this._exclusive(async () => {
      if (!isEmpty(await this.pending())) {
        throw new AuthFailure(409, 'ابتدا نتیجه ذخیره قبلی را بررسی کنید.');
      }
      const record = { method, path, body: { operation_id: requestUuid(), ...fields } };
      await this._vault.write(this._key, JSON.stringify(record)).catch(NotStored.tell);
      return this._send(record);
    });
  }

  private async _send(record: JsonObject): Promise<SavedAddress | undefined> {
    const id = operationId(record);
    const { method, path, body } = record;
    let receipt: JsonObject;
    try {
      receipt = await this._request(textForm(method), textForm(path), objectMap(body));
    } catch (error) {
      if (!isRefusedWrite(error)) throw error;
      receipt = error.body;
    }
    return this._settle(receipt, id);
  }

  /** Ends a write whose outcome the shop has told; any other receipt leaves its record where it is. */
  private async _settle(receipt: JsonObject, id: string): Promise<SavedAddress | undefined> {
    if (receipt.operation_id !== id) throw new FormatError('Unrecognized address receipt');
    const { operation_status: status, address } = receipt;
    if (status !== 'accepted' && status !== 'rejected') {
      throw new AuthFailure(409, 'نتیجه ذخیره هنوز مشخص نیست.');
    }
    const settled =
      address === undefined || address === null ? undefined : SavedAddress.parse(objectMap(address));
    this._checkOwner();
    await this._vault.delete(this._key);
    if (status === 'rejected') {
      throw new AuthFailure(409, 'ذخیره انجام نشد. فهرست نشانی‌ها را به‌روز کنید.', receipt);
    }
    return settled;
  }
}

function isOperation(record: JsonObject): boolean {
  const { method, path } = record;
  return (
    typeof method === 'string' && typeof path === 'string' && /^[a-f0-9-]{36}$/.test(operationId(record))
  );
}

function operationId({ body }: JsonObject): string {
  return isJsonObject(body) ? textForm(body.operation_id) : '';
}

function isEmpty(record: JsonObject): boolean {
  return Object.keys(record).length === 0;
}
