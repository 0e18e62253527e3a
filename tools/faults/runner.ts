import { Chance } from './chance.ts';
import { History, type HistoryEnd } from './history.ts';
import { RealHost } from './real-host.ts';
import { ShopGate } from './shop-gate.ts';
import { ShopPort } from './shop-port.ts';
import { SignInWalk } from './sign-in-walk.ts';
import { SimulatedHost } from './simulated-host.ts';

const phones = 2;

export interface ReplayOptions {
  /** How the kills of each phone turned out, where that was not simulated. */
  readonly outcomes?: readonly string[] | undefined;
  readonly tell?: ((text: string) => void) | undefined;
}

/** Runs histories one after another, with the same shop for all of them. */
export class Runner {
  readonly gate = new ShopGate();
  private _hosts: readonly RealHost[] = [];

  /** A history without a process: the same seed always gives the same one. */
  simulate(seed: number, { outcomes, tell }: ReplayOptions = {}): Promise<HistoryEnd> {
    const hosts = Array.from({ length: phones }, (_, place) => {
      const luck = new Chance(~(seed * phones + place));
      const known = outcomes?.[place]?.[Symbol.iterator]();
      return new SimulatedHost(this.gate, () => (known ? known.next().value === '1' : luck.happens(0.5)));
    });
    return new History({ seed, gate: this.gate, hosts, tell }).run();
  }

  /** The same history with real hosts, which are really killed. */
  async run(seed: number): Promise<HistoryEnd> {
    if (this._hosts.length === 0) await this._start();
    for (const host of this._hosts) await host.clear();
    return new History({ seed, gate: this.gate, hosts: this._hosts }).run();
  }

  /** A walk along the roads of signing in; the same seed always gives the same one. */
  walk(seed: number, tell?: ReplayOptions['tell']): Promise<HistoryEnd> {
    return new SignInWalk({ seed, gate: this.gate, tell }).run();
  }

  async close(): Promise<void> {
    await Promise.all(this._hosts.map((host) => host.close()));
    this.gate.shop.close();
  }

  private async _start(): Promise<void> {
    this._hosts = Array.from({ length: phones }, () => new RealHost(new ShopPort(this.gate)));
    await Promise.all(this._hosts.map((host) => host.start()));
  }
}
