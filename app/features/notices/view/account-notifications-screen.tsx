import { useCallback, useRef, useState } from 'react';
import { useAppState, usePages } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { parseInstant } from '../../../base/instant.ts';
import { type JsonObject, textForm } from '../../../base/json.ts';
import { persianDateTime } from '../../../base/persian-dates.ts';
import { persianDecimal } from '../../../base/persian-decimal.ts';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { PageProgress } from '../../../design/page-progress.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { LazyScroller } from '../../../toolkit/lists/lazy-scroller.tsx';
import { ListPosition } from '../../../toolkit/lists/list-position.ts';
import { NewsList } from '../../../toolkit/lists/news-list.tsx';
import { PullToRefresh } from '../../../toolkit/lists/pull-to-refresh.tsx';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import { useHeldEntrance } from '../../../toolkit/pages/use-held-entrance.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';
import styles from './account-notifications-screen.module.css';
import { AccountNotificationsState } from './account-notifications-state.ts';
import { noticeTraits } from './notice-kinds.ts';
import { OrderPushCard } from './order-push-card.tsx';

/** What the shop has told the account of its orders. With an event, the order that it tells of opens at once. */
export function AccountNotificationsScreen({ eventId }: { readonly eventId?: string | undefined }) {
  const { auth } = useAppState();
  return (
    <SessionGuard auth={auth}>
      <AccountNotifications eventId={eventId} />
    </SessionGuard>
  );
}

function AccountNotifications({ eventId }: { eventId: string | undefined }) {
  const hub = useAppState();
  const pages = usePages();
  const [position] = useState(() => new ListPosition());
  const state = usePageData(
    () =>
      new AccountNotificationsState(
        hub,
        (orderId, linkedSession) => pages.open({ kind: 'linkedOrder', orderId, linkedSession }).result,
      ),
    (state) => state.start(eventId),
    ['notices'],
  );
  const { isLoading, leads } = useListenable(state, ({ loading, leads }) => ({ isLoading: loading, leads }));
  const isUnseen = usePlace(({ offstage }) => offstage);
  useHeldEntrance(eventId !== undefined && leads && !isUnseen);
  return (
    <div className={styles.page}>
      <AppBar title="اعلان‌های من" />
      <PageProgress busy={isLoading} label="در حال دریافت اعلان‌ها" />
      <PullToRefresh position={position} onRefresh={() => state.load()} className={styles.list ?? ''}>
        <LazyScroller position={position}>
          <ZvReadableColumn>
            <Notifications state={state} />
          </ZvReadableColumn>
        </LazyScroller>
      </PullToRefresh>
      <Failure state={state} />
    </div>
  );
}

function Notifications({ state }: { state: AccountNotificationsState }) {
  const { items, loading, unreadCount, hasMore } = useListenable(state);
  const tile = useCallback((item: JsonObject) => <Notification item={item} state={state} />, [state]);
  // Once the last one is read, the notices stay where they are.
  const wereUnread = useRef(false);
  wereUnread.current ||= unreadCount > 0;
  return (
    <div className={styles.notifications}>
      <OrderPushCard state={state} />
      {wereUnread.current && (
        <div className={styles.unread}>
          {unreadCount > 0 && <h2>{`${persianDecimal(unreadCount)} اعلان خوانده‌نشده`}</h2>}
        </div>
      )}
      {items.length === 0 && !loading && <NoNotifications state={state} />}
      <NewsList
        isAwaited={loading}
        items={items}
        keyOf={keyOf}
        tile={tile}
        gap={12}
        estimate={152}
        label="اعلان‌ها"
      />
      {hasMore && (
        <Button variant="outlined" busy={loading} onClick={() => void state.load({ more: true })}>
          اعلان‌های پیشین
        </Button>
      )}
    </div>
  );
}

function NoNotifications({ state }: { state: AccountNotificationsState }) {
  const { error } = state;
  return error === undefined ? (
    <ZvEmpty
      icon="notifications"
      title="صندوق اعلان شما خالی است"
      message="با تغییر وضعیت سفارش، خبر آن را اینجا می‌بینید."
    />
  ) : (
    <ZvEmpty icon="cloud_off" title={error} actionLabel="تلاش دوباره" onAction={() => void state.load()} />
  );
}

/** Where it is seen, whichever notice was being read. */
function Failure({ state }: { state: AccountNotificationsState }) {
  const { items, error } = useListenable(state);
  if (items.length === 0 || error === undefined) return null;
  return (
    <div className={styles.notices}>
      <ZvReadableColumn>
        <div className={styles.failure} role="alert">
          <span>{error}</span>
          <Button variant="text" onClick={() => void state.load()}>
            دوباره
          </Button>
        </div>
      </ZvReadableColumn>
    </div>
  );
}

function keyOf({ event_id: id }: JsonObject): string {
  return textForm(id);
}

function Notification({ item, state }: { item: JsonObject; state: AccountNotificationsState }) {
  const { isMarking, isOpening } = useListenable(state, () => ({
    isMarking: state.isMarking(item),
    isOpening: state.isOpening(item),
  }));
  const createdAt = parseInstant(item.created_at);
  const isRead = item.read === true;
  const traits = noticeTraits(item);
  return (
    <article className={styles.notification} data-unread={!isRead || undefined}>
      {traits && <Icon name={traits.icon} />}
      <div className={styles.texts}>
        <h2>{textForm(item.title)}</h2>
        <p>{textForm(item.body)}</p>
        {createdAt !== undefined && <time>{persianDateTime(createdAt)}</time>}
        <div className={styles.actions}>
          {!isRead && (
            <Button variant="text" icon="check" busy={isMarking} onClick={() => void state.read(item)}>
              خواندم
            </Button>
          )}
          {traits && (
            <Button variant="text" busy={isOpening} onClick={() => void traits.open(state, item)}>
              {traits.wayOn}
            </Button>
          )}
        </div>
      </div>
    </article>
  );
}
