import { Chance } from './chance.ts';
import type { HistoryEnd } from './history.ts';
import { type FoundFault, Ledger } from './ledger.ts';
import type { OrderHistoryOptions } from './order-history.ts';
import { Phone } from './phone.ts';
import type { ShopGate } from './shop-gate.ts';
import { Shopper } from './shopper.ts';
import { World } from './world.ts';

/** What may happen next; one of weight 0 can't. */
export type Act = readonly [weight: number, name: string, act: () => unknown];

const pauses = [0, 20, 150, 300, 500, 2000, 30_000] as const;

/**
 * Two shoppers take turns on one phone, while it dies and the network loses what it likes. Then there is peace, what
 * each of them has begun is brought to its end, and the books must be right.
 */
export abstract class PhoneHistory {
  protected readonly chance: Chance;
  protected readonly world = new World();
  protected readonly gate: ShopGate;
  protected readonly accounts: readonly [number, number];
  protected readonly phone: Phone;
  protected readonly tell: (text: string) => void;
  protected shopper!: Shopper;
  private readonly _ledger = new Ledger();

  constructor({ seed, gate, host, tell = () => undefined }: OrderHistoryOptions) {
    const { world, _ledger: ledger } = this;
    const start = world.now;
    this.chance = new Chance(seed);
    this.gate = gate;
    const first = gate.enter(world, ledger);
    this.accounts = [first, gate.shop.accounts.create(`other shopper ${first}`, '')];
    this.tell = (text) => tell(`${((world.now - start) / 1000).toFixed(3).padStart(9)} s  ${text}`);
    const onRestart = () => {
      this.tell('the application starts again');
      this._start();
    };
    this.phone = new Phone({ name: 'phone', host, gate, world, ledger, chance: this.chance, onRestart });
  }

  protected abstract readonly book: { readonly count: number; compare(): FoundFault | undefined };
  /** The application has started: no page is open. */
  protected abstract begin(): void;
  protected abstract leave(): void;
  protected abstract acts(): readonly Act[];
  /** How the open page stands, for a person who looks for a fault. */
  protected abstract get standing(): string;
  /** Brings everything of the account that has just signed in to its end; false when that can't be done. */
  protected abstract settle(account: number): Promise<boolean>;

  async run(): Promise<HistoryEnd> {
    this._start();
    for (let left = 30 + this.chance.below(50); left > 0; left--) {
      if (!this.phone.life.isOver) this._act();
      await this.world.pass(this.pause());
    }
    const fault = (await this._peace()) ?? this.book.compare();
    this.phone.life.end();
    if (fault) this.tell(`${fault.kind}: ${fault.text}`);
    const { outcomes } = this.phone;
    return { kills: outcomes.length, edits: this.book.count, outcomes: [outcomes], fault };
  }

  /** How long the shopper waits before she does something else. */
  protected pause(): number {
    return this.chance.pick(pauses);
  }

  protected signIn(account: number): Promise<void> {
    return this.shopper.signIn(account);
  }

  private _start(): void {
    this.shopper = new Shopper(this.phone, this.gate, this._ledger);
    this.begin();
  }

  private _act(): void {
    const { chance, shopper } = this;
    const isIn = shopper.auth.hasAccount;
    const acts: readonly Act[] = [
      [isIn ? 0 : 30, 'signs in', () => this.signIn(chance.pick(this.accounts))],
      [isIn ? 1 : 0, 'signs out', () => this._signOut()],
      [2, 'will be killed', () => this.phone.doom()],
      ...this.acts(),
    ];
    let luck = chance.next() * acts.reduce((sum, [weight]) => sum + weight, 0);
    const [, name, act] = acts.find(([weight]) => (luck -= weight) < 0) ?? acts[0] ?? [];
    this.tell(`${name} ${this.standing}`);
    // What fails is told on the page.
    Promise.resolve(act?.()).catch(() => undefined);
  }

  private async _signOut(): Promise<void> {
    this.leave();
    await this.shopper.auth.logout();
  }

  private async _peace(): Promise<FoundFault | undefined> {
    this.tell('peace');
    const { world } = this;
    this.phone.calm();
    await world.pass(120_000);
    for (const account of this.accounts) {
      void this._signOut();
      await world.pass(60_000);
      void this.signIn(account);
      await world.pass(60_000);
      if (!(await this.settle(account))) return { kind: 'stuck', text: this.standing };
    }
    return undefined;
  }
}
