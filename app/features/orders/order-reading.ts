import { AuthFailure } from '../../data/session/auth-failure.ts';
import { hasStatus } from '../../data/shop-failures.ts';
import { ShopReading } from '../../data/shop-reading.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import { Order } from './order.ts';

const notYours = 'این سفارش در حساب شما در دسترس نیست.';

type Account = Pick<AuthController, 'hasAccount' | 'sessionIdentity' | 'orderById'>;

/** Loads one order, bound to the session that was told of it. */
export class OrderReading extends ShopReading<Order> {
  readonly session: string | undefined;
  private readonly _auth: Account;
  private readonly _orderId: string;
  private _order: Order | undefined;
  private _isRefused = false;

  constructor(auth: Account, orderId: string, linkedSession?: string) {
    super();
    this._auth = auth;
    this._orderId = orderId;
    this.session = linkedSession ?? this._present;
  }

  /** As the shop has told it last. */
  get order(): Order | undefined {
    return this._order;
  }

  /** The shop does not give it out: another attempt makes no sense. */
  get isRefused(): boolean {
    return this._isRefused;
  }

  /** The sign-in for which the order was linked is still the present one. */
  get isCurrent(): boolean {
    return this.session !== undefined && this._present === this.session;
  }

  /** Who may not have it hears that. */
  protected get isWanted(): boolean {
    return true;
  }

  protected async ask(): Promise<Order> {
    if (!this.isCurrent) throw new AuthFailure(403, notYours);
    return new Order(await this._auth.orderById(this._orderId));
  }

  protected take(order: Order): void {
    this._order = order;
    this._isRefused = false;
  }

  protected override miss(error: unknown): void {
    this._isRefused = hasStatus(error, 401, 403, 404);
  }

  protected explain(): string {
    return this._isRefused ? notYours : 'دریافت سفارش انجام نشد.';
  }

  private get _present(): string | undefined {
    return this._auth.hasAccount ? this._auth.sessionIdentity : undefined;
  }
}
