/*
 * Draws one conversation from a MessageThreadController and turns the shopper's gestures into
 * calls on it or on the screen's actions. Conversation listens to the controller and chooses what
 * stands below the list: notices, the composer, or both. One ListPosition is shared by the
 * scroller, pull-to-refresh, the jump after sending and the loading of older pages. What is sent,
 * refused or still unanswered comes back as controller state, and part of it is also read out to
 * screen readers.
 */
import {
  memo,
  type Ref,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvReadableColumn } from '../../../design/layout.tsx';
import { PageProgress } from '../../../design/page-progress.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { TextArea } from '../../../toolkit/controls/text-field.tsx';
import { afterFrame } from '../../../toolkit/frames.ts';
import { LazyList, LazyScroller } from '../../../toolkit/lists/lazy-scroller.tsx';
import { ListPosition } from '../../../toolkit/lists/list-position.ts';
import { PullToRefresh } from '../../../toolkit/lists/pull-to-refresh.tsx';
import { readFrom } from '../../../toolkit/pages/read-from.ts';
import { say } from '../../../toolkit/say.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { useUnhurried } from '../../../toolkit/use-unhurried.tsx';
import { messageDate } from '../message-date.ts';
import type { MessageSchema } from '../message-schema.ts';
import type { MessageThreadController } from '../message-thread-controller.ts';
import type { SupportMessage } from '../support-message.ts';
import type { Ticket } from '../ticket.ts';
import styles from './conversation.module.css';
import { MessageBubble } from './message-bubble.tsx';
import { MessageNotice } from './message-notice.tsx';
import { MessageStatus } from './message-status.tsx';
import type { ThreadActions } from './message-thread-screen.tsx';
import { PendingMessage } from './pending-message.tsx';
import { readOutcome } from './read-outcome.ts';

interface ConversationProps {
  readonly thread: Readonly<MessageThreadController>;
  readonly actions: ThreadActions;
}

/** Infinite scroll: so near to the oldest message, the page before it is fetched. */
const nearOldest = 240;

/** Chat view: messages with the newest at the bottom, and the composer. */
export function Conversation({ thread, actions }: ConversationProps) {
  const { refreshing, busy, conversation, schema, error, locked, closed } = useListenable(thread);
  // Kept in state so that one object lasts as long as the component. A new one at each render
  // would lose the scroll offset and make Messages attach its listener again.
  const [position] = useState(() => new ListPosition({ fromEnd: true }));
  // While this is true the composer is unmounted and PendingMessage takes its place. Typing is
  // held back independently of it: the controller's `edit` does nothing while `locked` is true.
  const isPending = useUnhurried(locked, busy);
  const notices = useRef<HTMLDivElement>(null);
  const send = async () => {
    // False leads to the notices instead of the list, and the scroll position stays where it was.
    if (!(await actions.send())) {
      readOutcome(notices);
      return;
    }
    // The shopper wants to see the new message, whatever was being read.
    position.jumpTo(position.maxOffset);
    // The jump has to be drawn before the row of the new message can be looked up. The newest row
    // is the one whose position equals the size of the set, for instance 41 of 41.
    afterFrame(() => {
      const rows = [...(position.element?.querySelectorAll('[role=listitem]') ?? [])];
      // Nodes that are used again stand in any order.
      const newest = rows.find(({ ariaPosInSet, ariaSetSize }) => ariaPosInSet === ariaSetSize);
      // Joining the children with spaces keeps their words apart; the text of the whole article
      // would run them together.
      const message = newest?.querySelector('article');
      if (message) readFrom(message, [...message.children].map(({ textContent }) => textContent).join(' '));
    });
  };
  useArrival(thread);
  return (
    <>
      <PageProgress busy={refreshing || busy} label="در حال هماهنگ‌سازی گفت‌وگو" />
      {conversation && <Head ticket={conversation} schema={schema} />}
      <PullToRefresh position={position} onRefresh={() => thread.refresh()} className={styles.list ?? ''}>
        <LazyScroller position={position} label="پیام‌ها">
          <ZvReadableColumn>
            <Messages thread={thread} position={position} />
          </ZvReadableColumn>
        </LazyScroller>
      </PullToRefresh>
      <Answers thread={thread} />
      {(error !== undefined || isPending || closed) && (
        <Notices place={notices} thread={thread} actions={actions} isPending={isPending} />
      )}
      {conversation && !closed && !isPending && (
        <Composer thread={thread} onSend={() => void send()} onLost={() => readOutcome(notices)} />
      )}
    </>
  );
}

/** Tells screen readers when a message that had no answer turns out to have arrived. */
function useArrival({ locked, busy, body }: Readonly<MessageThreadController>): void {
  // Becomes true once something is locked while no request is running, so an attempt has ended
  // without an answer. It stays true through a retry, when `busy` is true again. A message
  // answered at the first attempt goes from locked and busy to unlocked, and nothing is said here.
  const wasUnanswered = useRef(false);
  useEffect(() => {
    if (locked) {
      wasUnanswered.current ||= !busy;
      return;
    }
    // What the shop refuses stands in the field again.
    if (wasUnanswered.current && body === '') say('پیام ارسال شد.');
    // Cleared with each unlocking, so that the next message starts afresh.
    wasUnanswered.current = false;
  }, [locked, busy, body]);
}

function Head({ ticket: { id, subject, status }, schema }: { ticket: Ticket; schema: MessageSchema }) {
  const label = schema.statusLabel(status);
  return (
    <div className={styles.head}>
      <ZvReadableColumn>
        <ZvProductName text={subject} maxLines={2} className={styles.subject} />
        <div className={styles.facts}>
          {label !== '' && <MessageStatus text={label} />}
          <span>گفت‌وگوی {id}</span>
        </div>
      </ZvReadableColumn>
    </div>
  );
}

/** Live region: reads out what the support has just answered. */
function Answers({ thread: { answers } }: { thread: Readonly<MessageThreadController> }) {
  const words = answers.map(({ body }) => body).join('\n');
  // The paragraph stays mounted even without words, because a live region has to exist before its
  // content changes. The key is the id of the last answer: a further answer replaces the span as a
  // whole.
  return (
    <p role="status" className={styles.unseen}>
      {words !== '' && <span key={answers.at(-1)?.id}>پشتیبانی زلورا: {words}</span>}
    </p>
  );
}

interface Row {
  readonly message: SupportMessage;
  /** The day, above the first message of each. */
  readonly day: string;
}

function Messages({
  thread,
  position,
}: {
  thread: Readonly<MessageThreadController>;
  position: ListPosition;
}) {
  const { conversation, connectedMessages, hasOlder, loadingOlder, refreshing } = useListenable(thread);
  const opening = conversation?.opening;
  // A Ticket builds its `opening` once, so the rows are kept until a new Ticket or a new list of
  // messages arrives.
  const rows = useMemo(() => rowsOf(opening, connectedMessages), [opening, connectedMessages]);

  useEffect(() => {
    let before = position.offset;
    // From offset 300 to 200 a page is asked for: the view moves up and is nearer than 240. From
    // 100 to 180 nothing happens, although it is near, because the view moves down.
    const loadNear = () => {
      const { offset } = position;
      // Lines that come in or grow move the view too; only the shopper's own way back asks for more.
      if (offset < before && offset < nearOldest) void thread.loadOlder();
      before = offset;
    };
    position.addListener(loadNear);
    return () => position.removeListener(loadNear);
  }, [position, thread]);
  // Looks once more whenever a refresh ends. With a `maxOffset` of 180 every offset would count as
  // near, so such a short list leaves older pages to the button.
  useEffect(() => {
    // A shopper who waits at the oldest line can't scroll there again.
    if (!refreshing && position.maxOffset > nearOldest && position.offset < nearOldest)
      void thread.loadOlder();
  }, [refreshing, position, thread]);

  return (
    <div className={styles.messages}>
      {hasOlder && (
        <Button
          variant="text"
          className={styles.older}
          tabIndex={-1} // they come by themselves when one scrolls there
          busy={loadingOlder}
          onClick={() => void thread.loadOlder()}
        >
          {loadingOlder ? 'در حال دریافت…' : 'پیام‌های قبل'}
        </Button>
      )}
      {rows.length === 0 && !refreshing && <ZvEmpty icon="forum" title="پیام‌ها اینجا نمایش داده می‌شوند" />}
      <LazyList items={rows} keyOf={keyOf} tile={drawRow} estimate={96} />
    </div>
  );
}

/** The question with which the conversation began comes first. */
function rowsOf(opening: SupportMessage | undefined, messages: readonly SupportMessage[]): Row[] {
  // Messages of the days A, A, B get the headings A, none, B. An older page that ends on day A
  // takes the heading from the row that had it, so the days are worked out over the whole list.
  let before = '';
  return [...(opening ? [opening] : []), ...messages].map((message) => {
    const day = messageDate(message.createdAt);
    const isNew = day !== before;
    before = day;
    return { message, day: isNew ? day : '' };
  });
}

/**
 * The opening question has id 0 and can't clash with the others, since `SupportMessage.listOf`
 * keeps only ids above 0.
 */
const keyOf = ({ message }: Row) => message.id;
/**
 * Spreading the row lets `memo` compare `message` and `day` one by one. Rows built anew by
 * `rowsOf` are therefore not drawn again if both are the same.
 */
const drawRow = (row: Row) => <MessageRow {...row} />;

const MessageRow = memo(function MessageRow({ message, day }: Row) {
  return (
    <div className={styles.row}>
      {day !== '' && (
        <div className={styles.day}>
          <MessageStatus text={day} />
        </div>
      )}
      <MessageBubble message={message} />
    </div>
  );
});

interface NoticesProps extends ConversationProps {
  readonly place: Ref<HTMLDivElement>;
  /** Something was sent that has no answer yet. */
  readonly isPending: boolean;
}

function Notices({ place, thread, actions, isPending }: NoticesProps) {
  // Read straight from the controller without listening to it: Notices relies on being rendered
  // together with Conversation. Wrapped in `memo` it would show old values, as `thread` remains
  // the same object. The same holds for Composer.
  const { error, offline, busy, closed, editable } = thread;
  return (
    <div ref={place} className={styles.notices}>
      <ZvReadableColumn>
        <div className={styles.stack}>
          {error !== undefined && <MessageNotice text={error} offline={offline} />}
          {isPending && <PendingMessage thread={thread} onRecover={actions.recover} />}
          {closed && !isPending && (
            <Button
              variant="text"
              icon="forum"
              busy={busy}
              disabled={!editable}
              onClick={() => void actions.changeStatus()}
            >
              ادامه گفت‌وگو
            </Button>
          )}
        </div>
      </ZvReadableColumn>
    </div>
  );
}

interface ComposerProps {
  readonly thread: Readonly<MessageThreadController>;
  readonly onSend: () => void;
  /** It has gone with the focus in it. */
  readonly onLost: () => void;
}

function Composer({ thread, onSend, onLost }: ComposerProps) {
  const { body, busy, editable, fieldErrors } = thread;
  const composer = useRef<HTMLDivElement>(null);
  // Each keystroke goes to the controller, which keeps the text, notifies its listeners and stores
  // the draft 300 ms after the last change.
  const edit = useCallback((text: string) => thread.edit('body', text), [thread]);
  // Lets the cleanup below, which is set up only once, call the `onLost` of the latest render.
  const lost = useEffectEvent(onLost);
  // The cleanup of a layout effect runs before the nodes are removed, so the focus can still be
  // found inside the composer. In a plain effect it could come too late, with the focus already
  // gone.
  useLayoutEffect(
    () => () => {
      // Whoever is just typing would press with the next space what gets the focus instead.
      if (composer.current?.contains(document.activeElement)) lost();
    },
    [],
  );
  return (
    <div ref={composer} className={styles.composer}>
      <ZvReadableColumn>
        <div className={styles.writing}>
          <TextArea
            rows={1}
            className={styles.field}
            aria-label="پیام"
            placeholder="پیامتان را بنویسید…"
            value={body}
            onChange={edit}
            error={fieldErrors.body}
            disabled={!editable}
          />
          <IconButton
            icon="send"
            variant="filled"
            label="ارسال پیام"
            busy={busy}
            disabled={!editable || body.trim() === ''}
            onClick={onSend}
          />
        </div>
      </ZvReadableColumn>
    </div>
  );
}
