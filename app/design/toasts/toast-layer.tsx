import { useLayoutEffect, useRef, useState } from 'react';
import { afterFrame } from '../../toolkit/frames.ts';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { Switcher } from '../switcher.tsx';
import { ToastCard } from './toast-card.tsx';
import styles from './toast-layer.module.css';
import type { ToastPresenter } from './toast-presenter.ts';

/**
 * The overlay in which toasts stand, above all pages. It is loaded with the first one, which comes in like the
 * others.
 */
export function ToastLayer({ toasts }: { toasts: ToastPresenter }) {
  const [isReady, setReady] = useState(false);
  useLayoutEffect(() => setReady(true), []);
  const notice = useListenable(toasts, ({ card }) => (isReady ? card : undefined));
  const layer = useRef<HTMLDivElement>(null);
  const cameFrom = useRef<Element>(null);
  const id = notice?.id;
  const identity = `${id} ${notice?.kind}`;

  // The focus goes with the card that had it, so it returns to where it came from, unless the card's button
  // has led it elsewhere.
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked whenever another card is shown
  useLayoutEffect(() => {
    if (layer.current?.contains(document.activeElement)) return;
    if (id !== undefined) toasts.hold(id, 'focus', false);
    const before = cameFrom.current;
    cameFrom.current = null;
    if (!(before instanceof HTMLElement)) return;
    // What was pressed may need a frame or two to lead on, as to a line that is back in its list.
    afterFrame(() =>
      afterFrame(() => {
        if (document.activeElement === document.body) before.focus({ preventScroll: true });
      }),
    );
  }, [identity]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears where the focus is
    <div
      ref={layer}
      className={styles.layer}
      onFocus={({ currentTarget, relatedTarget }) => {
        if (currentTarget.contains(relatedTarget)) return;
        cameFrom.current = relatedTarget;
        if (id !== undefined) toasts.hold(id, 'focus', true);
      }}
      onBlur={({ currentTarget, target, relatedTarget }) => {
        if (currentTarget.contains(relatedTarget)) return;
        queueMicrotask(() => {
          // It has gone with its card: that was not the shopper.
          if (!target.isConnected) return;
          cameFrom.current = null;
          if (id !== undefined) toasts.hold(id, 'focus', false);
        });
      }}
    >
      <Switcher id={identity} className={styles.stage}>
        {notice && <ToastCard notice={notice} toasts={toasts} />}
      </Switcher>
    </div>
  );
}
