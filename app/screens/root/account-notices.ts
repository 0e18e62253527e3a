import type { AppState } from '../../app-state/app-state.ts';
import type { ForegroundOrderNotice } from '../../app-state/events/order-hints.ts';
import type { Pages } from '../../app-state/pages.ts';
import { ZvToast, type ZvToastHandle } from '../../design/toasts/toast.ts';
import type { ViewContext } from '../../design/view-context.ts';
import { orderStates } from '../../features/orders/order-states.ts';
import { afterFrame } from '../../toolkit/frames.ts';
import type { Gates } from './gates.ts';

interface Surroundings {
  readonly hub: Pick<AppState, 'auth' | 'capability' | 'foreground' | 'ordersInSight' | 'takeOpenedPush'>;
  readonly gates: Pick<Gates, 'isLocked'>;
  readonly pages: Pages;
  /** None while the root screen is not there. */
  readonly context: ViewContext | undefined;
}

/**
 * Order notices: a toast while the application is open, and the inbox for a push notification that the shopper taps.
 */
export class AccountNotices {
  private readonly _root: Surroundings;
  private _toast: ZvToastHandle | undefined;
  private _told: ForegroundOrderNotice | undefined;
  /** Has opened its page already. */
  private _firstEvent: string | undefined;

  constructor(root: Surroundings) {
    this._root = root;
  }

  /**
   * Opens the inbox for the notification that started the application, before the shop can confirm it: the inbox only
   * holds what is meant for whoever is signed in.
   */
  async openFirst(eventId: string): Promise<void> {
    const { hub, gates } = this._root;
    await hub.auth.restoreIfNeeded();
    const session = hub.auth.sessionIdentity;
    if (gates.isLocked || session === undefined || !this._belongsTo(session)) return;
    this._firstEvent = eventId;
    this._show(eventId);
  }

  /** Opens the inbox if a notification has been tapped. That counts once, also when it is for somebody else. */
  readonly openInbox = (): void => {
    if (this._root.gates.isLocked) return;
    afterFrame(() => {
      const { hub, gates, context } = this._root;
      if (!context || gates.isLocked) return;
      const opened = hub.takeOpenedPush();
      if (!opened || !this._belongsTo(opened.session)) return;
      if (opened.eventId !== this._firstEvent) this._show(opened.eventId);
      this._firstEvent = undefined;
    });
  };

  readonly tell = (notice: ForegroundOrderNotice): void => {
    const { context } = this._root;
    const { eventId, order } = notice;
    if (!context || !this._mayTell(notice)) return;
    this._toast?.dismiss();
    this._told = notice;
    this._toast = ZvToast.show(context, order?.message ?? 'وضعیت سفارش شما تغییر کرد.', {
      kind: (order && orderStates.get(order.status)?.toast) ?? 'info',
      action: {
        label: order ? 'مشاهده سفارش' : 'مشاهده',
        onPressed: () => {
          if (this._root.context && this._mayTell(notice)) this._show(eventId);
        },
      },
    });
  };

  /** Takes the message away when it is no longer for whoever is there, or she has its order before her. */
  readonly retire = (): void => {
    if (!this._told || this._mayTell(this._told)) return;
    this._toast?.dismiss();
    this._toast = undefined;
    this._told = undefined;
  };

  dispose(): void {
    this._toast?.dismiss();
  }

  private _mayTell({ session, orderId }: ForegroundOrderNotice): boolean {
    const { hub, gates } = this._root;
    return this._belongsTo(session) && hub.foreground && !gates.isLocked && !hub.ordersInSight.has(orderId);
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
