import type { JsonObject } from '../../base/json.ts';
import type { Account } from '../session/account.ts';
import { AuthFailure } from '../session/auth-failure.ts';
import { isOvertaken } from '../shop-failures.ts';
import { readProductIds } from './favorites-record.ts';

type Change = (items: ReadonlySet<number>) => ReadonlySet<number>;

const path = '/account/favorites';

/**
 * Optimistic locking: a change names the revision on which it is based, and is made once more on the newest one when another
 * device has been faster. Gives the favourites as the account has them then; nothing once `isCurrent` no longer holds.
 */
export async function changeAccountFavorites(
  auth: Account,
  change: Change,
  isCurrent: () => boolean,
): Promise<ReadonlySet<number> | undefined> {
  for (let attempt = 0; isCurrent(); attempt++) {
    const answer = await auth.request('GET', path);
    const items = readItems(answer);
    const desired = change(items);
    if (isSame(items, desired)) return items;
    if (!isCurrent()) return undefined;
    const body = { items: [...desired], base_revision: answer.revision ?? '' };
    try {
      const confirmed = readItems(await auth.request('PUT', path, { body }));
      if (!isSame(confirmed, change(confirmed))) throw notConfirmed();
      return confirmed;
    } catch (error) {
      if (!isOvertaken(error) || attempt > 0) throw error;
    }
  }
  return undefined;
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
