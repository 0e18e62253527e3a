import type { Device } from '../platform/platform.ts';
import type { ToastPresenter } from './toasts/toast-presenter.ts';

/**
 * The view on whose behalf something is shown or asked, as `useViewContext` gives it. It always tells the
 * present, so it can be asked again after a wait.
 */
export interface ViewContext {
  /** The view is still there, in sight or not. */
  readonly mounted: boolean;
  /** It is there, and nothing lies over its page. */
  readonly isCurrent: boolean;
  /** Where its messages appear; a view outside any toast host has nowhere. */
  readonly toasts: ToastPresenter | undefined;
  readonly device: Device | undefined;
}
