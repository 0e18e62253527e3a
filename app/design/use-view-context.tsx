import { createContext, use, useLayoutEffect, useMemo, useRef } from 'react';
import { useOptionalDevice } from '../toolkit/device.tsx';
import { RouteContext } from '../toolkit/pages/route-layer.tsx';
import { ZvNativeFeedback } from './native-feedback.ts';
import type { ToastPresenter } from './toasts/toast-presenter.ts';
import type { ViewContext } from './view-context.ts';

/** The application gives its own, with the phone behind it; this one knows no phone. */
export const NativeFeedbackContext = createContext(new ZvNativeFeedback());

export function useNativeFeedback(): ZvNativeFeedback {
  return use(NativeFeedbackContext);
}

export const ToastsContext = createContext<ToastPresenter | undefined>(undefined);

/** What `ZvToast.show`, `copyObjectText` and their like ask for. Never redraws the view. */
export function useViewContext(): ViewContext {
  const route = use(RouteContext);
  const toasts = use(ToastsContext);
  const device = useOptionalDevice();
  const mounted = useRef(true);
  useLayoutEffect(() => {
    mounted.current = true;
    return () => {
      mounted.current = false;
    };
  }, []);
  return useMemo(
    () => ({
      get mounted() {
        return mounted.current;
      },
      get isCurrent() {
        return mounted.current && (route?.isCurrent ?? true);
      },
      toasts,
      device,
    }),
    [route, toasts, device],
  );
}
