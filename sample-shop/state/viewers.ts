import { buildSettings } from '../../app/base/build-settings.ts';
import type { Clock, Timer } from '../../app/base/clock.ts';
import type { JsonObject } from '../../app/base/json.ts';

export const viewerLifeSeconds = 60;
/** The first word of a client's name: the shop's web site and the phone application. */
export const viewerClients: readonly string[] = ['wordpress', buildSettings.clientWord];

interface Viewer {
  readonly product: number;
  readonly client: string;
  readonly until: number;
}

/** Presence on product pages: one entry for each open page, which expires without heartbeats. */
export class Viewers {
  private readonly _clock: Clock;
  private readonly _sweeper: Timer;
  private readonly _viewers = new Map<string, Viewer>();
  /** People on the web site who don't leave, by product. */
  private readonly _guests = new Map<number, number>();
  private readonly _listeners = new Set<(product: number) => void>();

  constructor(clock: Clock) {
    this._clock = clock;
    this._sweeper = clock.every(5000, () => this._sweep());
  }

  /** The counts of a product, in the form of the answer and of the live event. */
  counts(product: number): JsonObject {
    this._sweep();
    const here = [...this._viewers.values()].filter((viewer) => viewer.product === product);
    const guests = this._guests.get(product) ?? 0;
    const each = viewerClients.map((client, place) => {
      const count = here.filter((viewer) => viewer.client === client).length;
      return [client, place === 0 ? count + guests : count] as const;
    });
    return {
      product_id: product,
      total: here.length + guests,
      ...Object.fromEntries(each),
      sampled_at_ms: this._clock.now(),
    };
  }

  report(product: number, client: string, tab: string, active: boolean): void {
    const key = `${client}:${tab}`;
    const before = this._viewers.get(key)?.product;
    if (active)
      this._viewers.set(key, { product, client, until: this._clock.now() + viewerLifeSeconds * 1000 });
    else this._viewers.delete(key);
    const after = active ? product : undefined;
    if (before !== after)
      for (const changed of [before, after]) if (changed !== undefined) this._tell(changed);
  }

  /** So many more look at the product on the web site, until another number is set. */
  setGuests(product: number, count: number): void {
    this._guests.set(product, count);
    this._tell(product);
  }

  /** Calls the listener with the id of every product whose counts change, until the returned function is called. */
  listen(listener: (product: number) => void): () => void {
    this._listeners.add(listener);
    return () => this._listeners.delete(listener);
  }

  private _sweep(): void {
    const now = this._clock.now();
    for (const [key, viewer] of this._viewers) {
      if (viewer.until > now) continue;
      this._viewers.delete(key);
      this._tell(viewer.product);
    }
  }

  private _tell(product: number): void {
    for (const listener of [...this._listeners]) listener(product);
  }

  close(): void {
    this._sweeper.cancel();
  }
}
