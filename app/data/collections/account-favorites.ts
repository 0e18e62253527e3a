import type { JsonObject } from '../../base/json.ts';
import { RefusedChange } from '../refused-change.ts';
import type { Account } from '../session/account.ts';
import { AuthFailure } from '../session/auth-failure.ts';
import { readProductIds } from './favorites-record.ts';

type Change = (items: ReadonlySet<number>) => ReadonlySet<number>;

const path = '/account/favorites';

/** The favourites as the account has them at the shop. */
export class AccountFavorites {
  private readonly _auth: Account;
  /** The last answer, as long as nothing is known to have come after it. */
  private _answer: JsonObject | undefined;

  constructor(auth: Account) {
    this._auth = auth;
  }

  /** They may have changed: the next change begins with a question. */
  forget(): void {
    this._answer = undefined;
  }

  /**
   * Changes them, and gives them as they are then; nothing when `isCurrent` no longer holds. Fails with a `RefusedChange`
   * when the shop will never have it.
   */
  async change(change: Change, isCurrent: () => boolean): Promise<ReadonlySet<number> | undefined> {
    if (!isCurrent()) return undefined;
    let answer = this._takeAnswer(change) ?? (await this._auth.request('GET', path));
    for (let attempt = 0; isCurrent(); attempt++) {
      const items = readItems(answer);
      const desired = change(items);
      if (isSame(items, desired)) {
        this._answer = answer;
        return items;
      }
      const body = { items: [...desired], base_revision: answer.revision ?? '' };
      try {
        answer = await this._auth.request('PUT', path, { body });
        const confirmed = readItems(answer);
        if (!isSame(confirmed, change(confirmed))) throw notConfirmed();
        if (isCurrent()) this._answer = answer;
        return confirmed;
      } catch (error) {
        const refusal = RefusedChange.of(error);
        if (refusal) {
          if (isCurrent()) this._answer = answer; // the account still has what it had
          throw refusal;
        }
        const isOvertaken = error instanceof AuthFailure && error.status === 409;
        if (!isOvertaken || attempt > 0 || !isCurrent()) throw error;
        answer = await this._auth.request('GET', path);
      }
    }
    return undefined;
  }

  /**
   * The last answer, if the change can be written on top of it without asking again: the shop refuses it when that is no
   * longer the newest. Only a new question shows that the account has it already.
   */
  private _takeAnswer(change: Change): JsonObject | undefined {
    const answer = this._answer;
    this._answer = undefined; // until the shop has said what became of it
    if (!answer || (answer.revision ?? '') === '') return undefined; // then the shop could not refuse it
    const items = readItems(answer);
    return isSame(items, change(items)) ? undefined : answer;
  }
}

function readItems(answer: JsonObject): ReadonlySet<number> {
  const items = readProductIds(answer.items);
  if (!items) throw notConfirmed();
  return items;
}

function notConfirmed(): AuthFailure {
  return new AuthFailure(502, 'تغییر علاقه‌ها هنوز تأیید نشده است.');
}

function isSame(a: ReadonlySet<number>, b: ReadonlySet<number>): boolean {
  return a.size === b.size && [...a].every((id) => b.has(id));
}
