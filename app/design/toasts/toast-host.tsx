import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { Clock } from '../../base/clock.ts';
import { useOptionalDevice } from '../../toolkit/device.tsx';
import { lazyScreen } from '../../toolkit/pages/lazy-screen.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { ToastsContext, useNativeFeedback } from '../use-view-context.tsx';
import { ToastPresenter } from './toast-presenter.ts';

const ToastLayer = lazyScreen(async () => (await import('./toast-layer.tsx')).ToastLayer);

/**
 * The provider of toasts: every view inside can call `ZvToast.show`. One stands around all pages of the application.
 */
export function ZvToastHost({ clock, children }: { clock?: Clock; children: ReactNode }) {
  const feedback = useNativeFeedback();
  const device = useOptionalDevice();
  const [toasts] = useState(() => new ToastPresenter(feedback, device, clock));
  useLayoutEffect(() => toasts.attach(), [toasts]);
  const isShowing = useListenable(toasts, ({ card }) => card !== undefined);
  const hasShown = useRef(false);
  hasShown.current ||= isShowing;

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
      {hasShown.current && <ToastLayer toasts={toasts} />}
    </ToastsContext>
  );
}
