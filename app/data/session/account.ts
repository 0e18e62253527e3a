import type { Listenable } from '../../base/change-notifier.ts';
import type { JsonObject } from '../../base/json.ts';
import type { Uri } from '../../base/uri.ts';
import type { HostSocket } from '../../platform/platform.ts';
import type { RequestOptions } from './account-requests.ts';

/** The signed-in account, as all that stores or fetches something in its name sees it. */
export interface Account extends Listenable {
  /** Signed in with an ordinary account, not as the customer of a hosted mini-app. */
  readonly hasAccount: boolean;
  /** The account's number, 0 when signed out. */
  readonly accountId: number;
  readonly isMiniApp: boolean;
  /** Names this very sign-in while it lasts; keep it to tell whether a later answer still belongs to it. */
  readonly sessionIdentity: string | undefined;
  /** An account merge must be settled before anything of the account may change. */
  readonly mergeNeedsRecovery: boolean;
  /** The one road of account traffic. Refusals are an `AuthFailure`, a lost connection stays what it is. */
  request(method: string, path: string, options?: RequestOptions): Promise<JsonObject>;
  refreshProfile(): Promise<void>;
  /** What happened to the account since a cursor; waits for news up to ten seconds. */
  readAccountEventStream(cursor: number, signal?: AbortSignal): Promise<JsonObject>;
  /** Opens the shopper's websocket, for a guest without a token. */
  openEventChannel(endpoint: Uri, lastEventId: string, signal?: AbortSignal): Promise<HostSocket>;
}
