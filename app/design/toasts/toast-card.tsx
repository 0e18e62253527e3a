import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Button } from '../../toolkit/controls/button.tsx';
import { Icon } from '../../toolkit/controls/icon.tsx';
import { IconButton } from '../../toolkit/controls/icon-button.tsx';
import type { IconName } from '../../toolkit/controls/icon-names.ts';
import { LinearProgress } from '../../toolkit/controls/linear-progress.tsx';
import { useScaledText } from '../../toolkit/device.tsx';
import { zvSentence } from '../text/sentence.tsx';
import type { Notice, ZvToastKind } from './notices.ts';
import { swipeToDismiss } from './swipe-to-dismiss.ts';
import styles from './toast-card.module.css';
import type { ToastPresenter } from './toast-presenter.ts';

const icons: Readonly<Record<ZvToastKind, IconName>> = {
  info: 'info',
  success: 'check',
  warning: 'warning',
  error: 'error',
  loading: 'timelapse',
};

/** A toast that the application draws itself. */
export function ToastCard({ notice, toasts }: { notice: Notice; toasts: ToastPresenter }) {
  const { id, kind, action } = notice;
  const hasRoomBeside = useScaledText(14) <= 18 && kind !== 'loading';
  const card = useRef<HTMLDivElement>(null);
  const dismiss = useEffectEvent(() => toasts.dismiss(id));
  useEffect(() => (card.current ? swipeToDismiss(card.current, () => dismiss()) : undefined), []);
  // No pointer leaves a card that is gone.
  useEffect(() => () => toasts.hold(id, 'pointer', false), [toasts, id]);
  return (
    <div
      ref={card}
      className={styles.card}
      data-key="zv-toast-surface"
      data-kind={kind}
      data-action={action && (hasRoomBeside ? 'beside' : 'below')}
      onPointerDown={() => toasts.hold(id, 'pointer', true)}
      // A mouse that rests where the card comes up is not on it.
      onPointerMove={({ pointerType }) => pointerType === 'mouse' && toasts.hold(id, 'pointer', true)}
      onPointerLeave={() => toasts.hold(id, 'pointer', false)}
    >
      <span className={styles.badge}>
        <Icon name={icons[kind]} size={20} />
      </span>
      <Words notice={notice} />
      {kind === 'loading' && <LinearProgress height={3} className={styles.progress} />}
      {action && (
        <Button
          variant="text"
          icon={<Icon name="arrow_forward" size={16} />}
          iconAt="end"
          className={styles.action}
          decisive
          onClick={() => toasts.act(notice)}
        >
          {action.label}
        </Button>
      )}
      <IconButton
        icon={<Icon name="close" size={18} />}
        label="بستن پیام"
        data-tooltip={undefined}
        className={styles.close}
        onClick={() => toasts.dismiss(id)}
      />
    </div>
  );
}

/** What is soon over is told by its end alone. */
const lastingMs = 2000;
/** The focus goes where it belongs first: what gets it is said at once, and would cut off the message. */
const focusedMs = 150;

/** Said whenever it is news, also in the same words as before. */
function Words({ notice }: { notice: Notice }) {
  const { kind, text, revision } = notice;
  const news = `${revision} ${text}`;
  const [said, setSaid] = useState<string>();
  const isSaid = said === news;
  useEffect(() => {
    const timer = setTimeout(() => setSaid(news), kind === 'loading' ? lastingMs : focusedMs);
    return () => clearTimeout(timer);
  }, [news, kind]);
  return (
    <div className={styles.text} role={kind === 'error' ? 'alert' : 'status'}>
      {/* A screen reader hears of what comes into a place that is there already. */}
      <span key={isSaid ? news : 'unsaid'} aria-hidden={!isSaid || undefined}>
        {zvSentence(text)}
      </span>
    </div>
  );
}
