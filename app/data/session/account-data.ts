import { BackOff } from '../../base/back-off.ts';
import { delay } from '../../base/clock.ts';
import { intValue, type JsonObject, objectList, objectMap, textForm } from '../../base/json.ts';
import { sameJson } from '../../base/same-json.ts';
import { hasStatus, isPassing } from '../shop-failures.ts';
import type { AccountRequests } from './account-requests.ts';
import { AuthFailure } from './auth-failure.ts';
import type { AuthSession } from './auth-session.ts';

const largestChunk = 1_048_576;
const largestUpload = 20_971_520;

/** Reads and writes what the shop keeps about the signed-in account. */
export class AccountData {
  private readonly _session: AuthSession;
  private readonly _requests: AccountRequests;
  private _isFollowing = false;
  private _hasNews = false;

  constructor(session: AuthSession, requests: AccountRequests) {
    this._session = session;
    this._requests = requests;
  }

  async refreshProfile(): Promise<void> {
    const session = this._session;
    if (!session.signedIn) return;
    const { identity, accountId, profile: known } = session;
    const answer = await this._requests.request('GET', '/account/profile');
    if (session.disposed || session.identity !== identity) return;
    if (session.profile !== known) return; // saved meanwhile: this answer may be from before
    const profile = objectMap(answer.profile);
    if (intValue(profile.id) !== accountId) throw new AuthFailure(502, 'پاسخ پروفایل معتبر نیست.');
    await this._take(profile);
  }

  /**
   * Revalidates the profile after a change in the account. Throttled: all changes that come during a reading, or soon
   * after it, lead to one more. When a reading fails, the last known profile stays.
   */
  async followProfile(): Promise<void> {
    this._hasNews = true;
    if (this._isFollowing) return;
    this._isFollowing = true;
    const pauses = new BackOff(1000, 4000); // changes seldom come alone
    while (this._hasNews) {
      this._hasNews = false;
      await this.refreshProfile().catch(() => undefined);
      await delay(this._session.clock, pauses.next());
    }
    this._isFollowing = false;
  }

  async saveProfile(fields: JsonObject): Promise<void> {
    const answer = await this._requests.request('PUT', '/account/profile', { body: fields });
    const profile = objectMap(answer.profile);
    // Without the account's own number the shopper would count as signed out.
    if (intValue(profile.id) !== this._session.accountId) await this.refreshProfile();
    else await this._take(profile);
  }

  /** Takes the profile that came with a linked phone or a confirmed identity. */
  async acceptLinkedProfile(profile: JsonObject, sessionId: string): Promise<void> {
    const { signedIn, identity, accountId } = this._session;
    if (!signedIn || identity !== sessionId || intValue(profile.id) !== accountId) {
      throw new AuthFailure(401, 'نشست تغییر کرده است. دوباره وارد شوید.');
    }
    await this._take(profile);
  }

  /** The devices that are signed in to this account. */
  async sessions(): Promise<JsonObject[]> {
    return objectList((await this._requests.request('GET', '/auth/sessions')).items);
  }

  /**
   * One page of the orders, network first: if it can't be read, the copy of the last reading comes, marked "cached",
   * and "passing" when trying again may help.
   */
  async orders(page: number): Promise<JsonObject> {
    const key = String(page);
    const isCurrent = this._session.watch();
    try {
      const answer = await this._requests.request('GET', `/account/orders?page=${key}`);
      if (isCurrent()) {
        const isNews = !sameJson(answer, this._session.orderPages.get(key));
        this._session.orderPages.set(key, answer);
        if (isNews) await this._session.save();
      }
      return answer;
    } catch (error) {
      const kept = this._session.orderPages.get(key);
      if (hasStatus(error, 401) || !kept || !isCurrent()) throw error;
      return { ...kept, cached: true, passing: isPassing(error) };
    }
  }

  async orderById(id: string): Promise<JsonObject> {
    const { hasAccount, sessionId } = this._session;
    const message = 'این سفارش در حساب شما در دسترس نیست.';
    if (!hasAccount || sessionId === undefined || !/^[1-9][0-9]{0,18}$/.test(id)) {
      throw new AuthFailure(403, message);
    }
    const isCurrent = this._session.watch();
    const answer = await this._requests.request('GET', `/account/orders?order_id=${id}`);
    const [order, ...others] = objectList(answer.items);
    if (!isCurrent() || !order || others.length > 0 || textForm(order.id) !== id) {
      throw new AuthFailure(404, message);
    }
    return order;
  }

  async uploadChunk(path: string, bytes: Uint8Array, offset: number, total: number): Promise<JsonObject> {
    const end = offset + bytes.length;
    const valid =
      /^\/uploads\/[A-Za-z0-9_-]+$/.test(path) &&
      bytes.length >= 1 &&
      bytes.length <= largestChunk &&
      offset >= 0 &&
      total >= 1 &&
      total <= largestUpload &&
      end <= total;
    if (!valid) throw new AuthFailure(400, 'بخش فایل معتبر نیست.');
    return this._requests.request('PUT', path, {
      bodyBytes: bytes,
      extraHeaders: {
        'Content-Type': 'application/octet-stream',
        'Upload-Offset': String(offset),
        'Content-Range': `bytes ${offset}-${end - 1}/${total}`,
      },
    });
  }

  /** Listeners see the new profile at once. */
  private async _take(profile: JsonObject): Promise<void> {
    this._session.profile = profile;
    this._session.changed();
    await this._session.save();
  }
}
