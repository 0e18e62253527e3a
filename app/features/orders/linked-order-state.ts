import { ChangeNotifier } from '../../base/change-notifier.ts';
import { isPassing } from '../../data/passing-failure.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import { Order } from './order.ts';

const notYours = 'این سفارش در حساب شما در دسترس نیست.';

export type LinkedOrder =
  | { readonly phase: 'loading' }
  | { readonly phase: 'found'; readonly order: Order }
  /** `retry` tells whether another attempt makes sense. */
  | { readonly phase: 'failed'; readonly message: string; readonly retry: boolean };

/** One order that a notice points to, for the sign-in that was told of it and for no other. */
export class LinkedOrderState extends ChangeNotifier {
  isCutOff = false;
  readonly session: string | undefined;
  private readonly _auth: AuthController;
  private readonly _orderId: string;
  private _state: LinkedOrder = { phase: 'loading' };

  constructor(auth: AuthController, orderId: string, linkedSession?: string) {
    super();
    this._auth = auth;
    this._orderId = orderId;
    this.session = linkedSession ?? this._present;
  }

  get state(): LinkedOrder {
    return this._state;
  }

  /** The sign-in for which the order was linked is still the present one. */
  get isCurrent(): boolean {
    return this.session !== undefined && this._present === this.session;
  }

  heal(): Promise<void> {
    return this.load({ quietly: true });
  }

  /** `quietly` leaves a failure in sight until the order is there. */
  async load({ quietly = false } = {}): Promise<void> {
    if (!quietly) this._show({ phase: 'loading' });
    this.isCutOff = false;
    try {
      if (!this.isCurrent) throw new AuthFailure(403, notYours);
      this._show({ phase: 'found', order: new Order(await this._auth.orderById(this._orderId)) });
    } catch (error) {
      this.isCutOff = isPassing(error);
      const isRefused = error instanceof AuthFailure && [401, 403, 404].includes(error.status);
      const message = isRefused ? notYours : 'دریافت سفارش انجام نشد.';
      this._show({ phase: 'failed', message, retry: !isRefused });
    }
  }

  private get _present(): string | undefined {
    return this._auth.hasAccount ? this._auth.sessionIdentity : undefined;
  }

  private _show(state: LinkedOrder): void {
    this._state = state;
    this.notifyListeners();
  }
}
