import type { JsonObject, JsonValue } from '../../../base/json.ts';
import { orderKind } from '../../../data/live/event-kinds.ts';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';
import type { AccountNotificationsState } from './account-notifications-state.ts';

interface NoticeTraits {
  readonly icon: IconName;
  /** Names the way to what it tells of. */
  readonly wayOn: string;
  readonly open: (state: AccountNotificationsState, item: JsonObject) => Promise<void>;
}

/** What the account's notifications tell of, by the shop's word. What stands in no row is not listed. */
const noticeKinds: ReadonlyMap<JsonValue | undefined, NoticeTraits> = new Map([
  [orderKind, { icon: 'inventory_2', wayOn: 'پیگیری سفارش', open: (state, item) => state.openOrder(item) }],
]);

export function noticeTraits({ kind }: JsonObject): NoticeTraits | undefined {
  return noticeKinds.get(kind);
}
