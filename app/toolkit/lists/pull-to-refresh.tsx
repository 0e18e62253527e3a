/*
 * Feeds the touches on the list's scrolling element to a PullGesture and calls `onRefresh` when a
 * pull ends far enough down. How far the pull has come goes straight to the sign as a style
 * property and an attribute, without a redraw. Only whether a refresh is under way is React state.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { Icon } from '../controls/icon.tsx';
import { PullGesture } from './pull-gesture.ts';
import styles from './pull-to-refresh.module.css';
import type { ScrollPosition } from './scroll-position.ts';

/** Pull to refresh, for the list inside, which stands at `position`. */
export function PullToRefresh({
  position,
  onRefresh,
  className = '',
  children,
}: {
  position: ScrollPosition;
  onRefresh: () => Promise<void>;
  className?: string;
  children: ReactNode;
}) {
  const [isRefreshing, setRefreshing] = useState(false);
  const sign = useRef<HTMLDivElement>(null);
  // As an effect event it sees the present `isRefreshing` and `onRefresh`, though the listeners
  // are bound only once per `position`.
  const refresh = useEffectEvent(async () => {
    if (isRefreshing) return;
    setRefreshing(true);
    await onRefresh().finally(() => setRefreshing(false));
  });

  useEffect(() => {
    // Effects run after layout effects, so a view attached in one of those is already here.
    const list = position.element;
    if (!list) return;
    const pull = new PullGesture();
    const show = () => {
      // The sign follows a little past the armed point: 1.3 is reached about 176 points down, slop
      // included.
      sign.current?.style.setProperty('--pull', String(Math.min(1.3, pull.progress)));
      sign.current?.toggleAttribute('data-pulled', pull.progress > 0);
    };
    const pointOf = ([touch]: TouchList) => ({ x: touch?.clientX ?? 0, y: touch?.clientY ?? 0 });
    const listeners = {
      touchstart: ({ touches }: TouchEvent) => {
        // A second finger ends the pull. Some browsers report a negative `scrollTop` when the list
        // is drawn past its top.
        if (touches.length === 1) pull.begin(pointOf(touches), list.scrollTop <= 0);
        else pull.cancel();
        show();
      },
      touchmove: ({ touches }: TouchEvent) => {
        pull.move(pointOf(touches), list.scrollTop <= 0);
        show();
      },
      touchend: () => {
        if (pull.end()) void refresh();
        show();
      },
      touchcancel: () => {
        pull.cancel();
        show();
      },
    };
    const entries = Object.entries(listeners) as [string, EventListener][];
    for (const [name, listener] of entries) list.addEventListener(name, listener, { passive: true });
    return () => {
      for (const [name, listener] of entries) list.removeEventListener(name, listener);
    };
  }, [position]);

  return (
    <div className={`${styles.place} ${className}`}>
      {children}
      <div ref={sign} className={styles.sign} data-refreshing={isRefreshing || undefined} aria-hidden>
        <Icon name="refresh" />
      </div>
    </div>
  );
}
