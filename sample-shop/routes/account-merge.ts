/*
 * Serves the plan of a merge, the merge itself and the later question for its outcome. The last
 * two pass through the same check of the operation id and the same translation of an outcome into
 * an answer, so a client that lost the first reply can ask again under its id.
 */
import type { JsonObject } from '../../app/base/json.ts';
import { isUuid } from '../../app/base/uuid.ts';
import { type Answer, jsonAnswer } from '../http/answer.ts';
import { BadRequest, type ShopRequest } from '../http/shop-request.ts';
import type { Shop } from '../shop.ts';
import { AccountMerges } from '../state/account-merges.ts';

export function mergesAccounts({ switches }: Shop): boolean {
  return !switches.take('without_merge');
}

/** Two accounts of one person become one: the one with the phone remains. */
export function accountMergeRoutes(shop: Shop): void {
  const { accounts, router, switches } = shop;
  const merges = new AccountMerges(shop);
  shop.offer(() => ({ capabilities: { account_merge: mergesAccounts(shop) } }));
  switches.declare({
    merge_conflict: 'The next merge of accounts has something to be reviewed first',
    merge_needs_login: 'The next merge of accounts hands over no session: the shopper signs in by phone',
    merge_unknown:
      'A merge of accounts that the shop does not know is answered with 404, and may still arrive',
    merge_processing: 'The shop is still at work on a merge of accounts when it is asked',
    without_merge:
      'Accounts can’t be merged: whoever proves the phone of another account can sign in there (read the bootstrap again)',
  });

  // No outcome at all means that the asker may not learn it, hence 401; a rejected operation is
  // 409 with its outcome as body.
  const answer = (id: string, outcome: JsonObject | undefined): Answer => {
    if (!outcome) throw new BadRequest(401, 'session_expired');
    if (outcome.operation_status === 'rejected') return jsonAnswer(outcome, 409);
    // The caller has already run the merge or looked it up by now: this answer hides the outcome
    // but undoes nothing.
    if (switches.take('merge_processing'))
      return jsonAnswer({ operation_id: id, operation_status: 'processing' });
    return jsonAnswer(outcome);
  };
  // Lower case makes one operation of an id written as "AB…" once and "ab…" another time.
  const operationOf = (value: unknown): string => {
    if (typeof value !== 'string' || !isUuid(value.toLowerCase()))
      throw new BadRequest(400, 'invalid_operation');
    return value.toLowerCase();
  };

  router.api('GET', '/account/merge/plan', (request) => jsonAnswer(merges.plan(accounts.require(request))));

  router.api('POST', '/account/merge', async (request) => {
    const body = await request.json();
    const id = operationOf(body.operation_id);
    // The session is looked up, not required, and the bearer goes along: after a merge the old
    // token has no session but may still fetch the outcome.
    return answer(id, merges.merge(id, accounts.find(request), request.bearer, body));
  });

  router.api('GET', '/account/merge/operations/:id', (request: ShopRequest) => {
    const id = operationOf(request.params.id);
    return answer(id, merges.outcome(id, accounts.find(request), request.bearer));
  });
}
