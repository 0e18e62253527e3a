/*
 * Renders the account's inbox and passes presses on to an AccountNotificationsState, which does
 * the loading, marking and opening. The outer component puts the page behind the session guard;
 * the next one creates the state, starts its first load and, for a linked event, its lookup. The
 * parts below listen to that state and keep no copy of the notices, so whatever changes there
 * appears in the list, the heading and the buttons.
 */
import { useCallback, useRef } from 'react';
import { useAppState, usePages } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { persianDateTime } from '../../../base/persian-dates.ts';
import { persianDecimal } from '../../../base/persian-decimal.ts';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvListPage } from '../../../design/list-page.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { NewsList } from '../../../toolkit/lists/news-list.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';
import type { Notice } from '../notice.ts';
import styles from './account-notifications-screen.module.css';
import { AccountNotificationsState } from './account-notifications-state.ts';
import { OrderPushCard } from './order-push-card.tsx';

/** Inbox of the account's notifications. With an event, the order that it tells of opens at once. */
export function AccountNotificationsScreen({ eventId }: { readonly eventId?: string | undefined }) {
  return (
    <SessionGuard>
      <AccountNotifications eventId={eventId} />
    </SessionGuard>
  );
}

function AccountNotifications({ eventId }: { eventId: string | undefined }) {
  const hub = useAppState();
  const pages = usePages();
  // The opener returns the result of the opened page, which the state awaits: the notice counts as
  // being opened until that promise settles. The session goes along, so that the order page is
  // tied to the one that the notice was opened for.
  const state = usePageData(
    () =>
      new AccountNotificationsState(
        hub,
        (orderId, linkedSession) => pages.open({ kind: 'linkedOrder', orderId, linkedSession }).result,
      ),
    (state) => {
      // Load and lookup run side by side. The lookup reads the inbox by itself, so the event
      // needn't be on the first page of the list.
      void state.load();
      if (eventId !== undefined) void state.openEvent(eventId);
    },
    ['notices'],
  );
  const isLoading = useListenable(state, ({ loading }) => loading);
  return (
    <ZvListPage
      title="اعلان‌های من"
      loading={isLoading && 'در حال دریافت اعلان‌ها'}
      onRefresh={() => state.load()}
    >
      <Notifications state={state} />
    </ZvListPage>
  );
}

function Notifications({ state }: { state: AccountNotificationsState }) {
  const { items, loading, error, unreadCount, hasMore } = useListenable(state);
  // Keeps the same function from render to render as long as the state is the same.
  const tile = useCallback((notice: Notice) => <Notification notice={notice} state={state} />, [state]);
  // Once the last one is read, the notices stay where they are.
  const wereUnread = useRef(false);
  // Once true it stays true for the life of this component. When the count goes from 2 to 0 the
  // heading is still rendered, now with data-hidden; an inbox that has had nothing unread gets no
  // heading.
  wereUnread.current ||= unreadCount > 0;
  // An error and the notices can show together, since a failed load leaves the earlier ones in
  // place. The retry button loads the list again, also when the error came from marking or
  // opening. The empty message waits until loading has ended without an error, so it isn't shown
  // for an inbox that couldn't be read.
  return (
    <div className={styles.notifications}>
      <OrderPushCard state={state} />
      {error !== undefined && (
        <div className={styles.failure} role="alert">
          <span>{error}</span>
          <Button variant="text" onClick={() => void state.load()}>
            دوباره
          </Button>
        </div>
      )}
      {wereUnread.current && (
        <h2 className={styles.unread} data-hidden={unreadCount === 0 || undefined}>
          {`${persianDecimal(unreadCount)} اعلان خوانده‌نشده`}
        </h2>
      )}
      {items.length === 0 && !loading && error === undefined && (
        <ZvEmpty
          icon="notifications"
          title="صندوق اعلان شما خالی است"
          message="با تغییر وضعیت سفارش، خبر آن را اینجا می‌بینید."
        />
      )}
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

/**
 * The same key that the state uses to recognise a notice that comes again.
 */
function keyOf({ eventId }: Notice): string {
  return eventId;
}

function Notification({ notice, state }: { notice: Notice; state: AccountNotificationsState }) {
  // Marking goes by event and opening by order, so two notices of one order both show a busy
  // tracking button while that order opens.
  const { isMarking, isOpening } = useListenable(state, () => ({
    isMarking: state.isMarking(notice),
    isOpening: state.isOpening(notice),
  }));
  // A notice whose read flag couldn't be parsed has isRead undefined, and is treated as unread: it
  // is highlighted and offers the button that marks it.
  const { title, body, createdAt, isRead } = notice;
  return (
    <article className={styles.notification} data-unread={!isRead || undefined}>
      <Icon name="inventory_2" />
      <div className={styles.texts}>
        <h2>{title}</h2>
        <p>{body}</p>
        {createdAt !== undefined && <time>{persianDateTime(createdAt)}</time>}
        <div className={styles.actions}>
          {!isRead && (
            <Button
              variant="text"
              icon="check"
              aria-description={title}
              busy={isMarking}
              onClick={() => void state.read(notice)}
            >
              خواندم
            </Button>
          )}
          <Button
            variant="text"
            aria-description={title}
            busy={isOpening}
            onClick={() => void state.openOrder(notice)}
          >
            پیگیری سفارش
          </Button>
        </div>
      </div>
    </article>
  );
}
