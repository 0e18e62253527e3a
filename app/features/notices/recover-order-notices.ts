import { type Clock, delay, systemClock } from '../../base/clock.ts';
import type { JsonObject } from '../../base/json.ts';
import { Notice } from './notice.ts';
import { inboxPathOf, OrderNotice } from './order-notice.ts';

export interface OrderNoticeRecovery {
  /** False as soon as nobody wants the notices any more. */
  readonly isCurrent: () => boolean;
  readonly eventIds: ReadonlySet<string>;
  /** Takes the notifications that were found, and is waited for. */
  readonly onItems: (notices: readonly Notice[]) => Promise<void>;
  readonly readInbox: (path: string) => Promise<JsonObject>;
  readonly clock?: Clock;
}

/** An event can be quicker than the notification that it announces. */
const waitsMs = [0, 400, 800];

/** Looks up the notifications of announced events, with a few retries. Fails when the inbox can't be read. */
export async function recoverOrderNotices(recovery: OrderNoticeRecovery): Promise<void> {
  const { isCurrent, eventIds, onItems, readInbox, clock = systemClock } = recovery;
  const pending = new Set([...eventIds].filter((id) => OrderNotice.validEvent(id)));
  const [first] = pending;
  if (first === undefined) return;
  const path = pending.size === 1 ? inboxPathOf(first) : '/account/notifications?limit=30';
  for (const waitMs of waitsMs) {
    if (!isCurrent()) return;
    if (waitMs > 0) await delay(clock, waitMs);
    if (!isCurrent()) return;
    const { items } = await readInbox(path);
    if (!isCurrent()) return;
    const found = Notice.listOf(items).filter(
      ({ isOfOrder, eventId }) => isOfOrder && pending.delete(eventId),
    );
    if (found.length > 0) await onItems(found);
    if (pending.size === 0) return;
  }
}
