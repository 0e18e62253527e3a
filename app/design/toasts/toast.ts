import type { ZvNativeIcon } from '../native-feedback.ts';
import type { ViewContext } from '../view-context.ts';
import type { ZvToastAction, ZvToastKind } from './notices.ts';
import type { ToastPresenter } from './toast-presenter.ts';

/**
 * A handle on a toast, for whoever showed it. It is stale, and does nothing, once a newer toast has taken the place.
 */
export class ZvToastHandle {
  private readonly _toasts: ToastPresenter;
  private readonly _context: ViewContext;
  private readonly _id: number;
  private readonly _revision: number;

  constructor(toasts: ToastPresenter, context: ViewContext, notice: { id: number; revision: number }) {
    this._toasts = toasts;
    this._context = context;
    this._id = notice.id;
    this._revision = notice.revision;
  }

  update(message: string, kind: ZvToastKind, { action }: { action?: ZvToastAction } = {}): void {
    this._toasts.update(this._id, this._revision, {
      text: message,
      kind,
      action: whileCurrent(this._context, action),
    });
  }

  dismiss(): void {
    this._toasts.dismiss(this._id, this._revision);
  }
}

export const ZvToast = {
  /** Shows a message on behalf of a view. Gives nothing when the view is gone or there is nothing to say. */
  show(
    context: ViewContext,
    message: string,
    {
      kind = 'info',
      icon,
      key,
      action,
    }: {
      kind?: ZvToastKind;
      icon?: ZvNativeIcon | undefined;
      /** Names the toast: a later one of the same name takes its place. */
      key?: unknown;
      action?: ZvToastAction | undefined;
    } = {},
  ): ZvToastHandle | undefined {
    const { toasts } = context;
    if (!context.mounted || !toasts || message.trim() === '') return undefined;
    const notice = toasts.add({
      text: message,
      kind,
      icon,
      key,
      action: whileCurrent(context, action),
    });
    return new ZvToastHandle(toasts, context, notice);
  },
};

/** What a page offers makes no sense once it is closed or covered. */
function whileCurrent(context: ViewContext, action: ZvToastAction | undefined): ZvToastAction | undefined {
  return (
    action && {
      label: action.label,
      onPressed: () => {
        if (context.isCurrent) action.onPressed();
      },
    }
  );
}
