import type { HttpRequest, SecureStore } from '../../app/platform/platform.ts';
import type { ShopAnswer } from './shop-gate.ts';

/** What the native side of a phone does for the cart. */
export interface HostCalls {
  readonly secureStore: SecureStore;
  send(request: HttpRequest): Promise<ShopAnswer>;
}

export type HostCall<T> = (calls: HostCalls) => Promise<T>;

/** The native side of a phone, which can be killed at any moment and then starts again on what it has stored. */
export interface PhoneHost {
  /** Does a call from beginning to end. */
  run<T>(call: HostCall<T>): Promise<T>;
  /** Dies somewhere in the middle of the call and starts again; whether the call had its effect all the same. */
  killDuring(call: HostCall<unknown>): Promise<boolean>;
}
