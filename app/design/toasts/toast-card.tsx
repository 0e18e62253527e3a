import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { Button } from '../../toolkit/controls/button.tsx';
import { Icon } from '../../toolkit/controls/icon.tsx';
import { IconButton } from '../../toolkit/controls/icon-button.tsx';
import type { IconName } from '../../toolkit/controls/icon-names.ts';
import { LinearProgress } from '../../toolkit/controls/linear-progress.tsx';
import { useScaledText } from '../../toolkit/device.tsx';
import { afterFrame } from '../../toolkit/frames.ts';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { zvSentence } from '../text/sentence.tsx';
import { goAside } from './go-aside.ts';
import { coversUsed, keepClear, keepFocusInSight } from './keep-clear.ts';
import type { Notice, ZvToastKind } from './notices.ts';
import { throwAway } from './throw-away.ts';
import styles from './toast-card.module.css';
import type { ToastPresenter } from './toast-presenter.ts';

const icons: Readonly<Record<ZvToastKind, IconName>> = {
  info: 'info',
  success: 'check',
  warning: 'warning',
  error: 'error',
  loading: 'timelapse',
};

/** The message that the application draws itself. */
export function ToastCard({ notice, toasts }: { notice: Notice; toasts: ToastPresenter }) {
  const { id, kind, action } = notice;
  const hasRoomBeside = useScaledText(14) <= 18 && kind !== 'loading';
  const card = useRef<HTMLDivElement>(null);
  const words = useRef<HTMLDivElement>(null);
  const dismiss = useEffectEvent(() => toasts.dismiss(id));
  useEffect(() => (card.current ? throwAway(card.current, () => dismiss()) : undefined), []);
  const { isAside, mayBeHidden } = useListenable(toasts, (toasts) => ({
    isAside: toasts.isAside,
    mayBeHidden: toasts.mayBeHidden,
  }));
  useLayoutEffect(() => {
    const hold = (isHidden: boolean) => {
      toasts.hold(id, 'cover', isHidden);
      // When it comes back, a screen reader has said it already.
      if (isHidden && words.current) words.current.ariaLive = 'off';
    };
    if (isAside && card.current) return keepClear(card.current, mayBeHidden ? hold : undefined);
    if (card.current && coversUsed(card.current)) toasts.leaveHead();
    else if (card.current) return keepFocusInSight(card.current, () => toasts.leaveHead());
    return undefined;
  }, [toasts, id, isAside, mayBeHidden]);
  const hasStoodAtHead = useRef(false);
  useLayoutEffect(() => {
    if (!isAside)
      return afterFrame(() => {
        hasStoodAtHead.current = true;
      });
    if (card.current && hasStoodAtHead.current) goAside(card.current);
    return undefined;
  }, [isAside]);
  const isPossible = usePossible(action, isAside);
  // Whoever writes on has seen that all went well. What can be taken back stays.
  const isOver = kind === 'success' && (!action || action.isThere !== undefined);
  useEffect(() => {
    const stop = new AbortController();
    if (isOver) window.addEventListener('input', () => dismiss(), { signal: stop.signal });
    return () => stop.abort();
  }, [isOver]);
  // No pointer leaves a card that is gone.
  useEffect(() => () => toasts.hold(id, 'pointer', false), [toasts, id]);
  return (
    <div
      ref={card}
      className={styles.card}
      data-key="zv-toast-surface"
      data-kind={kind}
      data-aside={isAside || undefined}
      data-action={action && (hasRoomBeside ? 'beside' : 'below')}
      // A mouse that rests where the card comes up is not on it.
      onPointerMove={({ pointerType }) => pointerType === 'mouse' && toasts.hold(id, 'pointer', true)}
      onPointerLeave={() => toasts.hold(id, 'pointer', false)}
    >
      <span className={styles.badge}>
        <Icon name={icons[kind]} size={20} />
      </span>
      <Words place={words} notice={notice} />
      {kind === 'loading' && <LinearProgress height={3} className={styles.progress} />}
      {action && isPossible && (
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
function Words({ place, notice }: { place: RefObject<HTMLDivElement | null>; notice: Notice }) {
  const { kind, text, revision, isKnown = false } = notice;
  const news = `${revision} ${text}`;
  const [said, setSaid] = useState(isKnown ? news : undefined);
  const isSaid = said === news;
  useEffect(() => {
    if (isKnown) return undefined;
    const timer = setTimeout(
      () => {
        if (place.current) place.current.ariaLive = null;
        setSaid(news);
      },
      kind === 'loading' ? lastingMs : focusedMs,
    );
    return () => clearTimeout(timer);
  }, [place, news, kind, isKnown]);
  return (
    <div
      ref={place}
      className={styles.text}
      role={kind === 'error' ? 'alert' : 'status'}
      aria-live={isKnown ? 'off' : undefined}
    >
      {/* A screen reader hears of what comes into a place that is there already. */}
      <span key={isSaid ? news : 'unsaid'} aria-hidden={!isSaid || undefined}>
        {zvSentence(text)}
      </span>
    </div>
  );
}

/** Pages come and go above the one that offers the action. */
function usePossible(action: Notice['action'], isAside: boolean): boolean {
  const [isPossible, setPossible] = useState(true);
  useLayoutEffect(() => {
    const look = () => setPossible(action?.isPossible?.() ?? true);
    look();
    const timer = isAside ? setInterval(look, 150) : undefined;
    return () => clearInterval(timer);
  }, [action, isAside]);
  return isPossible;
}
