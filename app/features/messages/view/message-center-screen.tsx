/*
 * Shows the shopper's list of conversations behind a session guard and leads from it to one
 * conversation or to the form for a new one. MessageCenter holds one controller as page data, and
 * the page frame and its content both listen to it, so rows, errors, loading and schema come from
 * a single state. Searching, refreshing and nearing the end are passed to that controller. Opening
 * a row pushes the thread screen, and the list is read again once that push has settled.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { systemClock, type Timer } from '../../../base/clock.ts';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvRaisedSurface } from '../../../design/layout.tsx';
import { ZvListPage } from '../../../design/list-page.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import { ZvLogo } from '../../../design/logo.tsx';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { SearchField } from '../../../toolkit/controls/search-field.tsx';
import { NewsList } from '../../../toolkit/lists/news-list.tsx';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';
import { MessageCenterController } from '../message-center-controller.ts';
import { AuthMessageGateway } from '../message-gateway.ts';
import { MessageStore } from '../message-store.ts';
import type { Ticket } from '../ticket.ts';
import styles from './message-center-screen.module.css';
import { MessageNotice } from './message-notice.tsx';
import { MessageThreadScreen } from './message-thread-screen.tsx';
import { TicketCard } from './ticket-card.tsx';

/**
 * A search waits for 350 ms without a further change: letters typed at 0, 200 and 400 ms lead to
 * one search, at 750 ms.
 */
const searchDelayMs = 350;
const nearEnd = 420;

/** List of the shopper's conversations with the support, with search. */
export function MessageCenterScreen() {
  return (
    <SessionGuard>
      <MessageCenter />
    </SessionGuard>
  );
}

function MessageCenter() {
  const { auth, platform } = useAppState();
  const context = useViewContext();
  const stack = usePageStack();
  const center = usePageData(
    () => new MessageCenterController(new AuthMessageGateway(auth), new MessageStore(platform.secureStore)),
    (center) => void center.initialize(),
    ['messages'],
  );

  // Without a number the pushed screen shows the form for a new conversation, and markRead does
  // nothing, as there is no row to mark. The code after the push runs when its promise settles; by
  // then this screen may itself be gone, hence the check of mounted.
  const open = useCallback(
    async (threadId?: number) => {
      const markRead = () => threadId !== undefined && center.markRead(threadId);
      await stack.push({ view: () => <MessageThreadScreen threadId={threadId} onRead={markRead} /> });
      if (!context.mounted) return;
      // Whoever has begun the first one waits for it; rows that are there keep their place.
      await (center.tickets.length === 0 ? center.refresh() : center.renew());
    },
    [stack, context, center],
  );
  const loadMore = useCallback(() => void center.loadMore(), [center]);
  const { loading, tickets, schema } = useListenable(center);
  return (
    <ZvListPage
      title="پیام‌های پشتیبانی"
      actions={
        <IconButton
          icon="refresh"
          label="تازه‌سازی پیام‌ها"
          busy={loading}
          onClick={() => void center.refresh()}
        />
      }
      loading={loading && 'در حال دریافت گفت‌وگوها'}
      onRefresh={() => center.refresh()}
      onNearEnd={loadMore}
      nearEnd={nearEnd}
      foot={
        schema.canCreate &&
        tickets.length > 0 && (
          <Button icon="edit" wide onClick={() => void open()}>
            پیام تازه
          </Button>
        )
      }
    >
      <Content center={center} onOpen={open} />
    </ZvListPage>
  );
}

type Open = (threadId?: number) => Promise<void>;

interface ContentProps {
  readonly center: Readonly<MessageCenterController>;
  readonly onOpen: Open;
}

/**
 * The empty state needs three things at once: no rows, restored, and no loading. Without the last
 * two it could flash up before the first answer is there. The retry is withheld while loading, so
 * that a notice cannot start a second refresh beside the running one.
 */
function Content({ center, onOpen }: ContentProps) {
  const { restored, loading, loadingMore, tickets, schema, error, offline } = useListenable(center);
  const { blocker, canCreate } = schema;
  return (
    <div className={styles.content}>
      <ZvRaisedSurface className={styles.head}>
        <ZvLogo mark width={42} />
        <div>
          <h2 className={styles.title}>کنار شما هستیم</h2>
          <p className={styles.line}>پرسش‌ها و پیگیری‌های شما در یک گفت‌وگو</p>
        </div>
      </ZvRaisedSurface>
      <Search onSearch={(text) => void center.refresh(text)} />
      {error !== undefined && (
        <MessageNotice
          text={error}
          offline={offline}
          onRetry={loading ? undefined : () => void center.refresh()}
        />
      )}
      {tickets.length === 0 && restored && !loading && <NoConversations center={center} onOpen={onOpen} />}
      <NewsList
        isAwaited={loading}
        items={tickets}
        keyOf={keyOf}
        tile={(ticket) => (
          <TicketCard ticket={ticket} schema={schema} onOpen={() => void onOpen(ticket.id)} />
        )}
        gap={12}
        estimate={140}
        label="گفت‌وگوها"
      />
      {loadingMore && (
        <div className={styles.more}>
          <ZvSpinner size={32} label="در حال دریافت گفت‌وگوهای بیشتر" />
        </div>
      )}
      {!canCreate && blocker !== undefined && <MessageNotice text={blocker} />}
    </div>
  );
}

/**
 * Offers the button for a new conversation here because the page shows its own at the foot only
 * when there are rows; both depend on schema.canCreate.
 */
function NoConversations({ center, onOpen }: { center: Readonly<MessageCenterController>; onOpen: Open }) {
  // Taken from the controller and not from the search field, whose text runs ahead of the search
  // by the delay.
  const isSearch = center.query !== '';
  return (
    <ZvEmpty
      icon="forum"
      title={isSearch ? 'گفت‌وگویی پیدا نشد' : 'گفت‌وگو از اینجا شروع می‌شود'}
      message={
        isSearch ? 'عبارت جستجو را تغییر دهید.' : 'موضوع را بنویسید تا پاسخ‌ها و پیگیری‌ها در همین‌جا بماند.'
      }
      {...(center.schema.canCreate && { actionLabel: 'پیام تازه', onAction: () => void onOpen() })}
    />
  );
}

/** Search field, debounced. */
function Search({ onSearch }: { onSearch: (text: string) => void }) {
  // Follows each change at once, so that typing stays fluent while onSearch hears of it only after
  // the delay.
  const [text, setText] = useState('');
  const timer = useRef<Timer>(undefined);
  // A search still waiting when the field goes away is dropped, or it would fire for a page that
  // is no longer there.
  useEffect(() => () => timer.current?.cancel(), []);
  const change = (next: string) => {
    setText(next);
    // The earlier timer has to go before a new one is set, or each letter would bring a search of
    // its own.
    timer.current?.cancel();
    timer.current = systemClock.after(searchDelayMs, () => onSearch(next));
  };
  return <SearchField hint="جستجو در گفت‌وگوها" value={text} onChange={change} />;
}

/**
 * A ticket with the id 57 has the key "57" and keeps it wherever it moves. Ids of zero or below
 * cannot tell rows apart, so the place counts instead: index 3 gives "unnamed 3", which holds only
 * as long as the row stays there.
 */
function keyOf({ id }: Ticket, index: number): string {
  return id > 0 ? String(id) : `unnamed ${index}`;
}
