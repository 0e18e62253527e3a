/*
 * Lists the requests already sent, page by page, behind a session guard. RequestHistory makes one
 * state object, which first recalls what is stored and then asks the shop; the list page around it
 * refreshes from the first page or loads more near the end. Content listens to the same object and
 * chooses between the list, an empty state, a failure with another try and a button for more.
 */
import { useCallback } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvListPage } from '../../../design/list-page.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { NewsList } from '../../../toolkit/lists/news-list.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';
import { RequestDraftStore } from '../request-draft-store.ts';
import { AuthRequestGateway } from '../request-gateway.ts';
import type { SentRequest } from '../sent-request.ts';
import { RequestCard } from './request-card.tsx';
import styles from './request-history-screen.module.css';
import { RequestHistoryState } from './request-history-state.ts';

const nearEnd = 420;

/** The boards and parts that the shopper has asked for, and what has become of them. */
export function RequestHistoryScreen() {
  return (
    <SessionGuard>
      <RequestHistory />
    </SessionGuard>
  );
}

function RequestHistory() {
  const { auth, platform } = useAppState();
  // restore does both parts of the start: it recalls the stored list and then loads the first
  // page, so no separate load is needed here.
  const history = usePageData(
    () => new RequestHistoryState(new AuthRequestGateway(auth), new RequestDraftStore(platform.secureStore)),
    (history) => void history.restore(),
    [],
  );
  // Kept the same between renders as long as the history is, since it is handed on as a callback.
  const loadMore = useCallback(() => void history.load({ more: true }), [history]);
  // The frame of the page needs only this one boolean; the rest of the state is followed by
  // Content.
  const isBusy = useListenable(history, ({ loading, loadingMore }) => loading || loadingMore);
  return (
    <ZvListPage
      title="درخواست‌های من"
      loading={isBusy && 'در حال دریافت درخواست‌ها'}
      onRefresh={() => history.load()}
      onNearEnd={loadMore}
      nearEnd={nearEnd}
    >
      <Content history={history} />
    </ZvListPage>
  );
}

function Content({ history }: { history: RequestHistoryState }) {
  const { items, restored, loading, loadingMore, cached, error, hasMore } = useListenable(history);
  const isBusy = loading || loadingMore;
  // The parts below depend on each other. An empty list is explained only after the stored one has
  // been read and no load is running, else "no requests yet" would flash up at the start. With
  // items and an error, only the retry is offered; the button for more waits until the error is
  // gone and nothing is loading.
  return (
    <div className={styles.content}>
      <p className={styles.line}>درخواست‌های ساخت برد و تأمین قطعات شما</p>
      {cached && !loading && items.length > 0 && (
        <p className={styles.line}>اطلاعات ذخیره‌شده؛ برای تازه‌سازی به پایین بکشید.</p>
      )}
      {items.length === 0 && restored && !loading && <NoRequests history={history} />}
      <NewsList
        isAwaited={loading}
        items={items}
        keyOf={keyOf}
        tile={(request) => <RequestCard request={request} />}
        gap={12}
        estimate={120}
        label="درخواست‌ها"
      />
      {items.length > 0 && error !== undefined && (
        <div className={styles.failure}>
          <p className={styles.error} role="alert">
            {error}
          </p>
          <Button variant="text" busy={isBusy} onClick={() => void history.retry()}>
            تلاش دوباره
          </Button>
        </div>
      )}
      {hasMore && !isBusy && error === undefined && (
        <div className={styles.end}>
          <Button variant="text" onClick={() => void history.load({ more: true })}>
            درخواست‌های بیشتر
          </Button>
        </div>
      )}
    </div>
  );
}

function NoRequests({ history }: { history: RequestHistoryState }) {
  // Read without a subscription of its own: Content listens and draws this anew. An empty list
  // after a failure must not claim that nothing was asked for, so the error decides between the
  // two.
  const { error } = history;
  return error === undefined ? (
    <ZvEmpty
      icon="assignment"
      title="هنوز درخواستی ثبت نکرده‌اید"
      message="درخواست‌های PCB و تأمین قطعه پس از ثبت اینجا نمایش داده می‌شوند."
    />
  ) : (
    <ZvEmpty icon="cloud_off" title={error} actionLabel="تلاش دوباره" onAction={() => void history.load()} />
  );
}

function keyOf({ id }: SentRequest, index: number): string {
  // An empty id would give several rows the same key. With it, the row at index 3 becomes "unnamed
  // 3", which holds only as long as its place does.
  return id || `unnamed ${index}`;
}
