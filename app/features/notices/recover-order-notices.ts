import type { JsonObject } from '../../base/json.ts';
import { notAvailable } from '../../base/not-available.ts';

export interface OrderNoticeRecovery {
  /** False as soon as nobody wants the notices any more. */
  readonly isCurrent: () => boolean;
  readonly eventIds: ReadonlySet<string>;
  /** Takes the notifications that were found, and is waited for. */
  readonly onItems: (items: readonly JsonObject[]) => Promise<void>;
  readonly readInbox: (path: string) => Promise<JsonObject>;
}

/** Finds the notifications that belong to announced order events. */
export async function recoverOrderNotices(_recovery: OrderNoticeRecovery): Promise<void> {
  throw notAvailable('order notices');
}
