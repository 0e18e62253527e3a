import type { HostCall, HostCalls, PhoneHost } from './phone-host.ts';
import type { ShopGate } from './shop-gate.ts';

/** A host without a process: a call that is cut off by its death has had its effect, or has not. */
export class SimulatedHost implements PhoneHost {
  private readonly _texts = new Map<string, string>();
  private readonly _calls: HostCalls;
  private readonly _hadEffect: () => boolean;

  constructor(gate: ShopGate, hadEffect: () => boolean) {
    this._hadEffect = hadEffect;
    this._calls = {
      secureStore: {
        read: async (key) => this._texts.get(key),
        write: async (key, value) => void this._texts.set(key, value),
        delete: async (key) => void this._texts.delete(key),
        readAll: async () => this._texts,
      },
      send: (request) => gate.ask(request),
    };
  }

  run<T>(call: HostCall<T>): Promise<T> {
    return call(this._calls);
  }

  async killDuring(call: HostCall<unknown>): Promise<boolean> {
    const hadEffect = this._hadEffect();
    if (hadEffect) await call(this._calls);
    return hadEffect;
  }
}
