/*
 * Plays one random history on simulated time and judges its end. A seeded Chance picks acts and
 * pauses, the acts go to the shoppers of the phones, and the World lets time pass so that their
 * unfinished work overlaps. Then the breaking stops, the phones get time to settle, and their
 * carts are compared with that of the shop; the Ledger gathers the faults. All draws come from one
 * sequence, so one draw more or less changes everything after it for a given seed.
 */
import { Chance } from './chance.ts';
import { type FoundFault, isSame, Ledger, textOf } from './ledger.ts';
import { Phone } from './phone.ts';
import type { PhoneHost } from './phone-host.ts';
import type { ShopGate } from './shop-gate.ts';
import { Shopper } from './shopper.ts';
import { World } from './world.ts';

export interface HistoryOptions {
  readonly seed: number;
  readonly gate: ShopGate;
  readonly hosts: readonly PhoneHost[];
  /** Hears what happens, for a person who looks for a fault. */
  readonly tell?: (text: string) => void;
}

export interface HistoryEnd {
  /**
   * The length of all outcomes together, one character for each kill: "01" and "1" make 3.
   */
  readonly kills: number;
  readonly edits: number;
  /** For each phone and each of its kills, whether the cut-off call had its effect. */
  readonly outcomes: readonly string[];
  readonly fault: FoundFault | undefined;
}

/**
 * The phone lasts for the whole history, while the shopper is replaced at each restart; read it
 * from here instead of keeping it.
 */
interface Device {
  readonly phone: Phone;
  shopper: Shopper;
}

/**
 * Zero stands here twice, so 2 of 9 pauses let the next act follow at once.
 */
const pauses = [0, 0, 20, 150, 300, 500, 1000, 4000, 30_000] as const;

/** One shopper with two phones and one cart, and all that can go wrong between them; then peace, and the reckoning. */
export class History {
  private readonly _chance: Chance;
  private readonly _world = new World();
  private readonly _ledger = new Ledger();
  private readonly _gate: ShopGate;
  private readonly _account: number;
  private readonly _tell: (text: string) => void;
  private readonly _devices: readonly Device[];

  constructor({ seed, gate, hosts, tell = () => undefined }: HistoryOptions) {
    const start = this._world.now;
    this._chance = new Chance(seed);
    this._gate = gate;
    this._account = gate.enter(this._world, this._ledger);
    this._tell = (text) => tell(`${((this._world.now - start) / 1000).toFixed(3).padStart(8)} s  ${text}`);
    // Comes last, because creating a device uses the gate, the world and the chance set above.
    this._devices = hosts.map((host, place) => this._createDevice(`phone ${place + 1}`, host));
  }

  async run(): Promise<HistoryEnd> {
    const stopListening = this._gate.shop.events.listen(({ kind, account }) => {
      if (kind === 'cart.updated' && account === this._account) this._announce();
    });
    await this._trouble();
    await this._peace();
    stopListening();
    for (const { phone } of this._devices) phone.life.end();
    const outcomes = this._devices.map(({ phone }) => phone.outcomes);
    const { fault, count } = this._ledger;
    if (fault) this._tell(`${fault.kind}: ${fault.text}`);
    return { kills: outcomes.join('').length, edits: count, outcomes, fault };
  }

  private _createDevice(name: string, host: PhoneHost): Device {
    const { _gate: gate, _world: world, _ledger: ledger, _chance: chance } = this;
    const start = (): Shopper => new Shopper(phone, gate, ledger);
    // Uses the device declared below, so it must not run before this method has set it.
    const onRestart = () => {
      this._tell(`${name} starts again`);
      device.shopper = start();
      // Quick fingers find the cart before it has been read.
      if (chance.happens(0.3)) device.shopper.set(this._anyArticle(), 1 + chance.below(3));
    };
    const phone = new Phone({ name, host, gate, world, ledger, chance, onRestart });
    const device: Device = { phone, shopper: start() };
    return device;
  }

  private _anyArticle(): number {
    const { articles } = this._gate;
    return articles[this._chance.below(articles.length)] ?? 0;
  }

  /** The live event that the cart has changed reaches each phone, or does not. */
  private _announce(): void {
    for (const { phone, shopper } of this._devices) {
      if (this._chance.happens(0.6)) phone.life.clock.after(100, () => shopper.cart.invalidate());
    }
  }

  private async _trouble(): Promise<void> {
    // Between 8 and 23 turns, fewer once a fault is known.
    for (let left = 8 + this._chance.below(16); left > 0 && !this._ledger.fault; left--) {
      const device = this._chance.pick(this._devices as [Device, ...Device[]]);
      if (!device.phone.life.isOver) this._act(device);
      await this._world.pass(this._chance.pick(pauses));
    }
  }

  private _act({ phone, shopper }: Device): void {
    const { _chance: chance } = this;
    const article = () => this._anyArticle();
    const { auth, cart } = shopper;
    // Acts that make no sense at the moment weigh 0. They are started without waiting, so that
    // later ones can cut across them.
    const acts: readonly (readonly [weight: number, name: string, act: () => void])[] = [
      [auth.hasAccount ? 0 : 10, 'signs in', () => void shopper.signIn(this._account)],
      [auth.hasAccount ? 1 : 0, 'signs out', () => void auth.logout()],
      [cart.conflicts.length > 0 ? 6 : 0, "keeps this phone's quantities", () => shopper.resolve(true)],
      [cart.conflicts.length > 0 ? 6 : 0, "takes the account's quantities", () => shopper.resolve(false)],
      [2, 'removes lines', () => shopper.remove([...new Set([article(), article()])])],
      [2, 'takes the removal back', () => shopper.undo()],
      [2, 'looks into the cart', () => void cart.sync()],
      [3, 'will be killed', () => phone.doom()],
      [20, 'edits a line', () => shopper.set(article(), chance.below(4))],
    ];
    // Signed out and without conflicts the weights add up to 39. A draw of 0.3 gives 11.7; signing
    // in takes 10, the zeros take nothing, and removing lines takes 2 and falls below zero, so it
    // is chosen.
    let luck = chance.next() * acts.reduce((sum, [weight]) => sum + weight, 0);
    const [, name, act] = acts.find(([weight]) => (luck -= weight) < 0) ?? acts[0] ?? [];
    act?.();
    this._tell(`${phone.name} ${name}: ${textOf(shopper.quantities)}`);
  }

  /** Nothing breaks any more: the phones and the shop must come to rest, and agree. */
  private async _peace(): Promise<void> {
    const { _world: world, _ledger: ledger } = this;
    this._tell('peace');
    for (const { phone } of this._devices) phone.calm();
    // Asked anew each time, since a restart puts another shopper in place.
    const shoppers = () => this._devices.map(({ shopper }) => shopper);
    let rounds = 20;
    do {
      await world.pass(60_000);
      for (const shopper of shoppers()) {
        if (!shopper.auth.hasAccount) void shopper.signIn(this._account);
        shopper.resolve(false);
        void shopper.cart.sync();
      }
      await world.pass(5000);
    } while (!ledger.fault && !shoppers().every(({ isQuiet }) => isQuiet) && --rounds > 0);
    // Each phone looks once more, for what the other one has changed last.
    for (const { cart } of shoppers()) cart.invalidate();
    await world.pass(5000);
    if (rounds === 0) ledger.report('stuck', String(shoppers().map(({ cart }) => cart.message)));
    // The shop's own cart comes first and is the measure for the phones.
    const carts = [this._gate.ofAccount(this._account), ...shoppers().map(({ quantities }) => quantities)];
    if (!carts.every((cart) => isSame(cart, carts[0] ?? cart)))
      ledger.report('apart', carts.map(textOf).join(' '));
    const { stranded } = this._gate;
    if (stranded) ledger.report('lost', `${textOf(stranded)} stayed in a guest's cart`);
    ledger.finish();
  }
}
