import { Chance } from './chance.ts';
import { History, type HistoryEnd } from './history.ts';
import { MergeHistory } from './merge-history.ts';
import { MessageHistory } from './message-history.ts';
import { OrderHistory } from './order-history.ts';
import { PushHistory } from './push-history.ts';
import { RealHost } from './real-host.ts';
import { RequestHistory } from './request-history.ts';
import { ShopGate } from './shop-gate.ts';
import { ShopPort } from './shop-port.ts';
import { SignInWalk } from './sign-in-walk.ts';
import { SimulatedHost } from './simulated-host.ts';
import { UpdateHistory } from './update-history.ts';

const phones = 2;

export interface ReplayOptions {
  /** How the kills of each phone turned out, where that was not simulated. */
  readonly outcomes?: readonly string[] | undefined;
  readonly tell?: ((text: string) => void) | undefined;
}

/** Runs histories one after another, with the same shop for all of them. */
export class Runner {
  readonly gate = new ShopGate();
  private _hosts: readonly [RealHost, RealHost] | undefined;

  /** A history without a process: the same seed always gives the same one. */
  simulate(seed: number, { outcomes, tell }: ReplayOptions = {}): Promise<HistoryEnd> {
    const hosts = Array.from({ length: phones }, (_, place) =>
      this._simulatedHost(seed * phones + place, outcomes?.[place]),
    );
    return new History({ seed, gate: this.gate, hosts, tell }).run();
  }

  /** The same history with real hosts, which are really killed. */
  async run(seed: number): Promise<HistoryEnd> {
    return new History({ seed, gate: this.gate, hosts: await this._realHosts() }).run();
  }

  /** A shopper who orders again and again; the same seed always gives the same history. */
  order(seed: number, { outcomes, tell }: ReplayOptions = {}): Promise<HistoryEnd> {
    const host = this._simulatedHost(seed, outcomes?.[0]);
    return new OrderHistory({ seed, gate: this.gate, host, tell }).run();
  }

  /** The same with a real host. */
  async orderForReal(seed: number): Promise<HistoryEnd> {
    const [host] = await this._realHosts();
    return new OrderHistory({ seed, gate: this.gate, host }).run();
  }

  /** Two shoppers who write to the support from one phone; the same seed always gives the same history. */
  message(seed: number, tell?: ReplayOptions['tell']): Promise<HistoryEnd> {
    return new MessageHistory({
      seed,
      gate: this.gate,
      host: this._simulatedHost(seed, undefined),
      tell,
    }).run();
  }

  /** A shopper who makes one account of two; the same seed always gives the same history. */
  merge(seed: number, tell?: ReplayOptions['tell']): Promise<HistoryEnd> {
    const host = this._simulatedHost(seed, undefined);
    return new MergeHistory({ seed, gate: this.gate, host, tell }).run();
  }

  /** Two shoppers who order boards from one phone; the same seed always gives the same history. */
  request(seed: number, tell?: ReplayOptions['tell']): Promise<HistoryEnd> {
    const host = this._simulatedHost(seed, undefined);
    return new RequestHistory({ seed, gate: this.gate, host, tell }).run();
  }

  /** Two shoppers whom one phone tells of their orders; the same seed always gives the same history. */
  push(seed: number, tell?: ReplayOptions['tell']): Promise<HistoryEnd> {
    const host = this._simulatedHost(seed, undefined);
    return new PushHistory({ seed, gate: this.gate, host, tell }).run();
  }

  /** A phone that fetches a new version of the application; the same seed always gives the same history. */
  update(seed: number, tell?: ReplayOptions['tell']): Promise<HistoryEnd> {
    return new UpdateHistory({ seed, tell }).run();
  }

  /** A walk along the roads of signing in; the same seed always gives the same one. */
  walk(seed: number, tell?: ReplayOptions['tell']): Promise<HistoryEnd> {
    return new SignInWalk({ seed, gate: this.gate, tell }).run();
  }

  async close(): Promise<void> {
    await Promise.all(this._hosts?.map((host) => host.close()) ?? []);
    this.gate.shop.close();
  }

  private _simulatedHost(seed: number, outcomes: string | undefined): SimulatedHost {
    const luck = new Chance(~seed);
    const known = outcomes?.[Symbol.iterator]();
    return new SimulatedHost(this.gate, () => (known ? known.next().value === '1' : luck.happens(0.5)));
  }

  /** They are started once and forget everything before each history. */
  private async _realHosts(): Promise<readonly [RealHost, RealHost]> {
    if (!this._hosts) {
      this._hosts = [new RealHost(new ShopPort(this.gate)), new RealHost(new ShopPort(this.gate))];
      await Promise.all(this._hosts.map((host) => host.start()));
    }
    for (const host of this._hosts) await host.clear();
    return this._hosts;
  }
}
