import { StateError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';

export interface OrderNoticeRecovery {
  /** False as soon as nobody wants the notices any more. */
  readonly isCurrent: () => boolean;
  readonly eventIds: ReadonlySet<string>;
  /** Takes the notifications that were found, and is waited for. */
  readonly onItems: (items: readonly JsonObject[]) => Promise<void>;
  readonly readInbox: (path: string) => Promise<JsonObject>;
}

/** Finds the notifications that belong to announced order events. Not available in this version. */
export async function recoverOrderNotices(_recovery: OrderNoticeRecovery): Promise<void> {
  throw new StateError('Order notices are not available');
}
