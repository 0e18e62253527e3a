import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { Clock } from '../../base/clock.ts';
import { useOptionalDevice } from '../../toolkit/device.tsx';
import { afterFrame } from '../../toolkit/frames.ts';
import { lazyScreen } from '../../toolkit/pages/lazy-screen.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { Switcher } from '../switcher.tsx';
import { ToastsContext, useNativeFeedback } from '../use-view-context.tsx';
import styles from './toast-host.module.css';
import { ToastPresenter } from './toast-presenter.ts';

const ToastCard = lazyScreen(async () => (await import('./toast-card.tsx')).ToastCard);

/** Every view inside can show messages with `ZvToast.show`. One stands around all pages of the application. */
export function ZvToastHost({ clock, children }: { clock?: Clock; children: ReactNode }) {
  const feedback = useNativeFeedback();
  const device = useOptionalDevice();
  const [toasts] = useState(() => new ToastPresenter(feedback, device, clock));
  useLayoutEffect(() => toasts.attach(), [toasts]);

  // A toast on the phone wears the colours of the page, which is marked anew whenever its look or the phone's
  // settings have changed.
  useEffect(() => {
    const look = new MutationObserver(() => toasts.refresh());
    look.observe(document.documentElement, { attributeFilter: ['data-brightness', 'data-palette'] });
    return () => look.disconnect();
  }, [toasts]);

  return (
    <ToastsContext value={toasts}>
      {children}
      <ToastLayer toasts={toasts} />
    </ToastsContext>
  );
}

function ToastLayer({ toasts }: { toasts: ToastPresenter }) {
  const notice = useListenable(toasts, ({ card }) => card);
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
