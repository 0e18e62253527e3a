/*
 * Shows one conversation, or the form that begins one as long as the controller has no thread
 * number. MessageThread makes the controller, sees to it that the draft is saved, and hands the
 * same controller and actions to whichever view is drawn. The number is read from the controller
 * and not from the prop, so the form can give way to the conversation in place once the first
 * message has gone through. Sending and recovery end in a fresh read of the thread when they
 * succeed.
 */
import { useEffect, useRef } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { onLeave } from '../../../platform/follow-state.ts';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { useDevice } from '../../../toolkit/device.tsx';
import { dropFocus } from '../../../toolkit/drop-focus.ts';
import { AlertDialog, showDialog } from '../../../toolkit/overlays/dialog.tsx';
import { showMenu } from '../../../toolkit/overlays/menu.tsx';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';
import { AuthMessageGateway } from '../message-gateway.ts';
import { MessageStore } from '../message-store.ts';
import { MessageThreadController } from '../message-thread-controller.ts';
import { Conversation } from './conversation.tsx';
import styles from './message-thread-screen.module.css';
import { NewTicket } from './new-ticket.tsx';

interface MessageThreadProps {
  readonly threadId?: number | undefined;
  /** The shopper has the newest messages before her. */
  readonly onRead?: () => void;
}

/** One conversation with the support; without a number, the form that begins one. */
export function MessageThreadScreen(props: MessageThreadProps) {
  return (
    <SessionGuard>
      <MessageThread {...props} />
    </SessionGuard>
  );
}

/** What the views of a conversation call. */
export interface ThreadActions {
  /** True when the shop has the message. */
  readonly send: () => Promise<boolean>;
  /** Asks what has become of the pending message, or with `retry` sends it again. */
  readonly recover: (retry: boolean) => Promise<void>;
  /**
   * Asks the shopper first, then closes an open conversation or reopens a closed one. It also
   * resolves when she declines or the change fails.
   */
  readonly changeStatus: () => Promise<void>;
}

function MessageThread({ threadId, onRead }: MessageThreadProps) {
  const { auth, platform } = useAppState();
  const device = useDevice();
  const thread = usePageData(
    () =>
      new MessageThreadController(
        new AuthMessageGateway(auth),
        new MessageStore(platform.secureStore),
        threadId,
      ),
    (thread) => {
      // The phone may refuse; then the draft of a moment ago is what stays.
      const save = () => void thread.flush().catch(() => undefined);
      // The draft is saved on two ways out: when onLeave calls, and when this page data is given
      // up. In the second case the listener goes first and one last save follows.
      const stopFollowing = onLeave(device, save);
      void thread.initialize();
      return () => {
        stopFollowing();
        save();
      };
    },
    ['messages'],
  );
  const actions = useThreadActions(thread);
  const { ready, threadId: id, conversation, refreshing, offline } = useListenable(thread);
  const isConversation = id !== undefined;
  // Messages count as read only when nothing newer can be on its way: stored lines shown during a
  // refresh or without a connection do not count.
  const isRead = ready && !refreshing && !offline;
  // A refresh that turns isRead off and on again reports once more, so messages that arrive while
  // the screen is open are marked too.
  useEffect(() => {
    if (isRead) onRead?.();
  }, [isRead, onRead]);
  // What the phone does not know yet comes whole, so that nothing moves once there is something to read.
  const isShown = useRef(false);
  // Once true this stays true, so a later refresh does not put the spinner over what is being
  // read. The form needs only ready; a conversation that is already known shows during its
  // refresh, while an unknown one waits until the refresh ends. A ref is enough, as the values it
  // depends on bring a render of their own.
  isShown.current ||= ready && (!isConversation || !refreshing || conversation !== undefined);
  const title = isConversation ? 'گفت‌وگو با پشتیبانی' : 'پیام تازه';
  return (
    <div className={styles.page}>
      <AppBar
        title={title}
        actions={isConversation && <ThreadMenu thread={thread} onChangeStatus={actions.changeStatus} />}
      />
      {!isShown.current ? (
        <div className={styles.loading}>
          <ZvSpinner size={40} label="در حال آماده‌سازی گفت‌وگو" />
        </div>
      ) : isConversation ? (
        <Conversation thread={thread} actions={actions} />
      ) : (
        <NewTicket thread={thread} actions={actions} />
      )}
    </div>
  );
}

function useThreadActions(thread: Readonly<MessageThreadController>): ThreadActions {
  const context = useViewContext();
  const stack = usePageStack();
  const tell = (text: string) => ZvToast.show(context, text, { kind: 'success' });
  return {
    send: async () => {
      dropFocus();
      const isSent = await thread.send();
      // The caller learns the real outcome even if the screen has gone meanwhile; only the toast
      // and the refresh are left out then.
      if (!isSent || !context.mounted) return isSent;
      tell('پیام ارسال شد.');
      void thread.refresh();
      return true;
    },
    recover: async (retry) => {
      const isSettled = await (retry ? thread.retry() : thread.recover());
      // A message whose outcome is still open leaves the thread as it is. The refresh is not
      // awaited, so recover resolves before the new lines are there.
      if (isSettled && context.mounted) void thread.refresh();
    },
    changeStatus: async () => {
      // Settled before the question is asked, so that question, request and toast speak of the
      // same change even if the support closes the conversation while the dialog is open.
      const close = !thread.closed;
      const isSure = await showDialog<boolean>(stack, {
        view: (dialog) => <StatusQuestion close={close} onAnswer={(yes) => dialog.close(yes)} />,
      });
      // Nothing is sent without a yes. Mounted is checked before the request and again after it,
      // because the screen may go during either wait.
      if (!isSure || !context.mounted || !(await thread.setClosed(close)) || !context.mounted) return;
      tell(close ? 'گفت‌وگو بسته شد.' : 'گفت‌وگو دوباره باز شد.');
    },
  };
}

function ThreadMenu({
  thread,
  onChangeStatus,
}: {
  thread: Readonly<MessageThreadController>;
  onChangeStatus: () => Promise<void>;
}) {
  const stack = usePageStack();
  const button = useRef<HTMLButtonElement>(null);
  const open = async () => {
    const anchor = button.current;
    if (!anchor) return;
    const label = statusAction(!thread.closed);
    // The only item has the value true, so a truthy answer from the menu means that it was chosen.
    // Label and disabled state are those of the moment the menu opens.
    const items = [{ value: true, label, disabled: !thread.editable }];
    if (await showMenu(stack, { anchor, label: 'گزینه‌های گفت‌وگو', items })) await onChangeStatus();
  };
  return (
    <IconButton
      ref={button}
      icon="more_vert"
      label="گزینه‌های گفت‌وگو"
      aria-haspopup="menu"
      onClick={() => void open()}
    />
  );
}

function StatusQuestion({ close, onAnswer }: { close: boolean; onAnswer: (yes: boolean) => void }) {
  return (
    <AlertDialog
      title={`${statusAction(close)}؟`}
      actions={
        <>
          <Button variant="text" onClick={() => onAnswer(false)}>
            انصراف
          </Button>
          <Button decisive onClick={() => onAnswer(true)}>
            {statusAction(close)}
          </Button>
        </>
      }
    >
      {close
        ? 'اگر پاسخ را دریافت کرده‌اید، گفت‌وگو را ببندید. پیام‌ها برای پیگیری باقی می‌مانند.'
        : 'با باز کردن گفت‌وگو می‌توانید پیام تازه بفرستید.'}
    </AlertDialog>
  );
}

/**
 * The argument is the state that is wanted, not the present one: an open thread has closed false,
 * is asked for with true and gets the words for closing. Menu, question and deciding button share
 * these words.
 */
function statusAction(close: boolean): string {
  return close ? 'بستن گفت‌وگو' : 'ادامه گفت‌وگو';
}
