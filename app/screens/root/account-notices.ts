import type { AppState } from '../../app-state/app-state.ts';
import type { ForegroundOrderNotice } from '../../app-state/events/order-hints.ts';
import type { Pages } from '../../app-state/pages.ts';
import type { ZvToastKind } from '../../design/toasts/notices.ts';
import { ZvToast, type ZvToastHandle } from '../../design/toasts/toast.ts';
import type { ViewContext } from '../../design/view-context.ts';
import { afterFrame } from '../../toolkit/frames.ts';
import type { Gates } from './gates.ts';

interface Surroundings {
  readonly hub: Pick<AppState, 'auth' | 'capability' | 'foreground' | 'takeOpenedPush'>;
  readonly gates: Pick<Gates, 'isLocked'>;
  readonly pages: Pages;
  /** None while the root screen is not there. */
  readonly context: ViewContext | undefined;
}

const toastKinds: ReadonlyMap<string, ZvToastKind> = new Map([
  ['shipped', 'success'],
  ['completed', 'success'],
  ['cancelled', 'warning'],
  ['failed', 'warning'],
  ['on-hold', 'warning'],
]);

/** What happens to the shopper's orders: told while she shops, and the inbox behind a notification she tapped. */
export class AccountNotices {
  private readonly _root: Surroundings;
  private _toast: ZvToastHandle | undefined;
  private _toastSession: string | undefined;

  constructor(root: Surroundings) {
    this._root = root;
  }

  /** Opens the inbox if a notification has been tapped. That counts once, also when it is for somebody else. */
  readonly openInbox = (): void => {
    if (this._root.gates.isLocked) return;
    afterFrame(() => {
      const { hub, gates, context } = this._root;
      if (!context || gates.isLocked) return;
      const opened = hub.takeOpenedPush();
      if (opened && this._belongsTo(opened.session)) this._show(opened.eventId);
    });
  };

  readonly tell = ({ eventId, order, session }: ForegroundOrderNotice): void => {
    const { context } = this._root;
    if (!context || !this._mayTell(session)) return;
    this._toast?.dismiss();
    this._toastSession = session;
    this._toast = ZvToast.show(context, order?.message ?? 'وضعیت سفارش شما تغییر کرد.', {
      kind: (order && toastKinds.get(order.status)) ?? 'info',
      action: {
        label: order ? 'مشاهده سفارش' : 'مشاهده',
        onPressed: () => {
          if (this._root.context && this._mayTell(session)) this._show(eventId);
        },
      },
    });
  };

  /** Takes the message away when it is no longer for whoever is there. */
  readonly retire = (): void => {
    if (this._toastSession === undefined || this._mayTell(this._toastSession)) return;
    this._toast?.dismiss();
    this._toast = undefined;
    this._toastSession = undefined;
  };

  dispose(): void {
    this._toast?.dismiss();
  }

  private _mayTell(session: string): boolean {
    return this._belongsTo(session) && this._root.hub.foreground && !this._root.gates.isLocked;
  }

  private _belongsTo(session: string): boolean {
    const { auth } = this._root.hub;
    return (
      auth.sessionIdentity === session &&
      this._root.hub.capability('account_notifications') &&
      !auth.mergeNeedsRecovery
    );
  }

  private _show(eventId: string | undefined): void {
    this._root.pages.open({ kind: 'notifications', eventId });
  }
}
