import type { Clock } from '../../base/clock.ts';
import { Generation } from '../../base/generation.ts';
import { isInteger, type JsonObject } from '../../base/json.ts';
import { within } from '../../base/time-limit.ts';
import { Notice } from '../notices/notice.ts';
import { inboxPathOf, OrderNotice } from '../notices/order-notice.ts';
import type { PushTransport } from './firebase-push-transport.ts';

const hintMs = 250;
const mostUnread = 2_147_483_647;

/** The registration whose push messages the phone lets in. */
export interface PushBinding {
  readonly id: string;
  readonly session: string;
  /** The installation that hears. */
  readonly target: string;
}

interface Surroundings {
  readonly clock: Clock;
  readonly transport: PushTransport;
  /** The binding for which unread notices are counted; nothing while they aren't. */
  readonly countedBinding: () => PushBinding | undefined;
  readonly request: (path: string) => Promise<JsonObject>;
}

type InboxReader = (hint: string | undefined) => Promise<JsonObject>;

/** Badge of unread notices on the application's icon, and the notice beside it, in step with the inbox. */
export class PushBadge {
  private readonly _push: Surroundings;
  private readonly _reads = new Generation();

  constructor(push: Surroundings) {
    this._push = push;
  }

  /** Counts again soon; of several wishes only the newest reads the inbox. */
  refresh(): void {
    const { countedBinding, request } = this._push;
    if (countedBinding() === undefined) return;
    const run = this._reads.next();
    queueMicrotask(() => {
      if (run.stale || countedBinding() === undefined) return;
      const read: InboxReader = (hint) =>
        request(
          hint !== undefined && OrderNotice.validEvent(hint)
            ? inboxPathOf(hint)
            : '/account/notifications?limit=1',
        );
      this._read(read, true).catch(() => undefined); // the next notice counts again
    });
  }

  /** Runs a reading of the inbox and counts by its answer. */
  observe(read: () => Promise<JsonObject>): Promise<JsonObject> {
    return this._read(read, false);
  }

  private async _read(read: InboxReader, isBackground: boolean): Promise<JsonObject> {
    const { clock, transport, countedBinding } = this._push;
    const binding = countedBinding();
    if (!binding) return read(undefined);
    const run = this._reads.next();
    const isCurrent = () => !run.stale && countedBinding() === binding;
    const asked = within(clock, hintMs, transport.activeOrderHint(binding.id), 'No hint').catch(
      () => undefined,
    );
    let hint: string | undefined;
    let page: JsonObject;
    if (isBackground) {
      hint = await asked;
      if (!isCurrent()) return {};
      page = await read(hint);
    } else {
      [page, hint] = await Promise.all([read(undefined), asked]);
    }
    if (isCurrent()) this._count(page, binding.id, hint);
    return page;
  }

  private _count({ unread_count: count, items }: JsonObject, bindingId: string, hint?: string): void {
    if (!isInteger(count) || count < 0 || count > mostUnread || !Array.isArray(items)) return;
    const notices = Notice.listOf(items);
    const newest = notices.find(
      ({ isOfOrder, isRead, eventId }) => isOfOrder && isRead === false && OrderNotice.validEvent(eventId),
    );
    const hinted = hint === undefined ? [] : notices.filter(({ eventId }) => eventId === hint);
    const shown = hinted.length === 1 ? hinted[0] : undefined;
    this._push.transport
      .setUnread({
        bindingId,
        unreadCount: count,
        eventId: count > 0 ? newest?.eventId : undefined,
        expectedHint: hint,
        hintRead: shown?.isOfOrder === true && shown.isRead === true,
        orderNotice: count > 0 ? shown?.order : undefined,
      })
      .catch(() => undefined); // the next reading sets it again
  }
}
