import type { Listenable } from '../../base/change-notifier.ts';
import type { JsonObject } from '../../base/json.ts';
import type { Uri } from '../../base/uri.ts';
import type { HostSocket } from '../../platform/platform.ts';
import type { RequestOptions } from './account-requests.ts';

/** The signed-in account, for everything that stores or fetches something in its name. */
export interface Account extends Listenable {
  /** Signed in with an ordinary account, not as the customer of a hosted mini-app. */
  readonly hasAccount: boolean;
  /** The account's number, 0 when signed out. */
  readonly accountId: number;
  readonly isMiniApp: boolean;
  /**
   * The id of this sign-in while it lasts. Compare it after a wait, to see whether the answer still belongs to it.
   */
  readonly sessionIdentity: string | undefined;
  /** An account merge must be settled before anything of the account may change. */
  readonly mergeNeedsRecovery: boolean;
  /** Sends a request in the account's name. A refusal is thrown as an `AuthFailure`, a lost connection as it is. */
  request(method: string, path: string, options?: RequestOptions): Promise<JsonObject>;
  refreshProfile(): Promise<void>;
  /** Long polling: what happened to the account since a cursor. The shop waits for news up to ten seconds. */
  readAccountEventStream(cursor: number, signal?: AbortSignal): Promise<JsonObject>;
  /** Opens the shopper's websocket, for a guest without a token. */
  openEventChannel(endpoint: Uri, lastEventId: string, signal?: AbortSignal): Promise<HostSocket>;
}
