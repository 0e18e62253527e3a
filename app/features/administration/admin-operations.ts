import { sha256 } from '@noble/hashes/sha2.js';
import { hex } from '../../base/random.ts';
import { encodeUtf8 } from '../../base/utf8.ts';
import { type AccessScope, sameScope } from '../../data/session/native-account-access.ts';
import type { StoreRates } from '../../domain/store-rates.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import { adminFailure } from './admin-failure.ts';
import type { AdminGrant } from './admin-frame.ts';
import type { AdminProductTitle } from './admin-product-title.ts';
import type { CurrencyIntent } from './currency-intent.ts';

const sessions = new WeakMap<AuthController, AdminOperations>();

/** The edits of one sign-in: what they start from, and the one under way. Another sign-in sees nothing of them. */
export class AdminOperations {
  readonly scope: AccessScope;
  /** Where an edit of the rates is kept until its outcome is known. A new sign-in has another key. */
  readonly journalKey: string;
  currencyBusy = false;
  titleBusy = false;
  /** The edit of the rates whose outcome is not known yet. */
  intent: CurrencyIntent | undefined;
  /** An edit starts from this very object, and under this very grant. */
  rates: StoreRates | undefined;
  title: AdminProductTitle | undefined;
  ratesGrant: AdminGrant | undefined;
  titleGrant: AdminGrant | undefined;

  private constructor(scope: AccessScope, accessToken: string) {
    this.scope = scope;
    const owner = JSON.stringify([scope.sessionId, scope.accountId, accessToken]);
    this.journalKey = `zelvora.admin-currency.${hex(sha256(encodeUtf8(owner)))}`;
  }

  /** What the sign-in of this grant has; everything of an earlier one is forgotten. */
  static of(auth: AuthController, { scope }: AdminGrant): AdminOperations {
    const known = sessions.get(auth);
    if (known && sameScope(known.scope, scope)) return known;
    if (!auth.accessToken) throw adminFailure(403);
    const operations = new AdminOperations(scope, auth.accessToken);
    sessions.set(auth, operations);
    return operations;
  }

  /** The same, but never begins anything. */
  static known(auth: AuthController, { scope }: AdminGrant): AdminOperations | undefined {
    const known = sessions.get(auth);
    return known && sameScope(known.scope, scope) ? known : undefined;
  }
}
