/*
 * Plays one shopper's random history of orders against a shop on simulated time and returns a
 * fault if one was found. The run alternates a weighted act with a pause, then lets everything
 * settle and has the order book compare what she wished and was told with what the shop holds.
 * Each checkout page reports its changes to that book, so a wish must be entered before its
 * submission is read. A restart replaces shopper and page, while world, ledger, book and phone
 * last for the whole run.
 */
import { CheckoutController } from '../../app/features/checkout/checkout-controller.ts';
import { checkoutJournalKey, hasJournaledOrder } from '../../app/features/checkout/checkout-journal.ts';
import { SecureCheckoutVault } from '../../app/features/checkout/secure-checkout-vault.ts';
import { Chance } from './chance.ts';
import type { HistoryEnd } from './history.ts';
import { type FoundFault, Ledger } from './ledger.ts';
import { OrderBook } from './order-book.ts';
import { Phone } from './phone.ts';
import type { PhoneHost } from './phone-host.ts';
import type { ShopGate } from './shop-gate.ts';
import { Shopper } from './shopper.ts';
import { World } from './world.ts';

export interface OrderHistoryOptions {
  readonly seed: number;
  readonly gate: ShopGate;
  readonly host: PhoneHost;
  /** Hears what happens, for a person who looks for a fault. */
  readonly tell?: ((text: string) => void) | undefined;
}

const pauses = [0, 20, 150, 300, 500, 2000, 30_000, 120_000, 700_000] as const;

/**
 * A shopper who orders again and again, while the phone dies, the network loses what it likes, offers run out and
 * others buy the last piece. Then there is peace, and every order must exist once and be known to her.
 */
export class OrderHistory {
  private readonly _chance: Chance;
  private readonly _world = new World();
  private readonly _ledger = new Ledger();
  private readonly _gate: ShopGate;
  private readonly _account: number;
  private readonly _book: OrderBook;
  private readonly _phone: Phone;
  private readonly _tell: (text: string) => void;
  private _shopper: Shopper;
  /** The page, while it is open. */
  private _checkout: CheckoutController | undefined;

  constructor({ seed, gate, host, tell = () => undefined }: OrderHistoryOptions) {
    const { _world: world, _ledger: ledger } = this;
    const start = world.now;
    // The phone draws from this same chance, so one more or one fewer draw anywhere changes the
    // rest of the history for a given seed.
    this._chance = new Chance(seed);
    this._gate = gate;
    this._account = gate.enter(world, ledger);
    this._book = new OrderBook(gate.shop, this._account);
    this._tell = (text) => tell(`${((world.now - start) / 1000).toFixed(3).padStart(9)} s  ${text}`);
    // The old page holds the clock and store of the life that ended, so it is dropped and not
    // carried over.
    const begin = () => {
      this._checkout = undefined;
      return new Shopper(this._phone, gate, ledger);
    };
    const onRestart = () => {
      this._tell('the application starts again');
      this._shopper = begin();
    };
    this._phone = new Phone({ name: 'phone', host, gate, world, ledger, chance: this._chance, onRestart });
    this._shopper = begin();
  }

  async run(): Promise<HistoryEnd> {
    // From 30 to 79 steps, fewer once a fault is known; while the phone is dead a step only lets
    // time pass, which also brings the planned restart.
    for (let left = 30 + this._chance.below(50); left > 0 && !this._fault; left--) {
      if (!this._phone.life.isOver) this._act();
      await this._world.pass(this._chance.pick(pauses));
    }
    await this._peace();
    this._phone.life.end();
    this._book.compare();
    const { _fault: fault } = this;
    if (fault) this._tell(`${fault.kind}: ${fault.text}`);
    const { outcomes } = this._phone;
    // The outcomes hold one character for each kill, so 101 means three kills; the edits here are
    // the orders that the shop has.
    return { kills: outcomes.length, edits: this._book.orders.length, outcomes: [outcomes], fault };
  }

  private get _fault(): FoundFault | undefined {
    return this._book.fault ?? this._ledger.fault;
  }

  private _act(): void {
    const { _chance: chance, _shopper: shopper, _checkout: checkout, _gate: gate } = this;
    const { auth, cart } = shopper;
    const { catalog } = gate.shop;
    const article = gate.articles[chance.below(gate.articles.length)] ?? 0;
    const isOut = !auth.hasAccount;
    const mayOrder = checkout?.canSubmit === true;
    const isOpen = checkout?.hasOpenOperation === true;
    const acts: readonly (readonly [weight: number, name: string, act: () => unknown])[] = [
      [isOut ? 30 : 0, 'signs in', () => shopper.signIn(this._account)],
      [cart.conflicts.length > 0 ? 10 : 0, "takes the account's quantities", () => shopper.resolve(false)],
      [checkout ? 1 : 10, 'edits the cart', () => shopper.set(article, chance.below(3))],
      [checkout ? 0 : 14, 'opens the checkout', () => this._open()],
      [
        checkout && !isOpen && !checkout.receipt ? 14 : 0,
        'chooses and asks for the price',
        () => this._quote(),
      ],
      [mayOrder ? 40 : 0, 'orders', () => this._submit()],
      [isOpen ? 6 : 0, 'asks what has become of it', () => checkout?.recover()],
      [isOpen ? 6 : 0, 'sends it again', () => checkout?.retrySubmission()],
      [checkout?.isCutOff ? 8 : 0, 'waits until the shop is back', () => checkout?.heal()],
      [checkout?.canRevise ? 10 : 0, 'begins anew', () => checkout?.reviseRejected()],
      [checkout?.receipt ? 6 : 0, 'pays', () => checkout && this._book.pay(checkout)],
      [checkout?.receipt ? 6 : 0, 'has seen the receipt', () => this._finish()],
      [checkout ? 2 : 0, 'leaves the checkout', () => this._leave()],
      [2, 'will be killed', () => this._phone.doom()],
      [1, 'finds another stock', () => catalog.change(article, { stock: chance.below(5) * 5 })],
      [1, 'finds another price', () => catalog.change(article, { price: 10_000 * (1 + chance.below(9)) })],
    ];
    // Each act takes its weight off a random share of the sum, and the one that brings it below
    // zero is chosen, so weight 0 never is. With no page and no conflicts, a signed-in shopper has
    // weights 10, 14, 2, 1 and 1, in all 28: a draw of 0.5 gives 14, editing leaves 4, and opening
    // the checkout makes it -10.
    let luck = chance.next() * acts.reduce((sum, [weight]) => sum + weight, 0);
    const [, name, act] = acts.find(([weight]) => (luck -= weight) < 0) ?? acts[0] ?? [];
    this._tell(`${name} ${this._standing}`);
    // A full store is told on the page, or the next run finds what is left.
    Promise.resolve(act?.()).catch(() => undefined);
  }

  /** As the application lets a shopper in: to order what lies in the cart, or to follow the order before. */
  private async _open(mayOrder = true): Promise<void> {
    const { _phone: phone, _shopper: shopper } = this;
    const { auth, cart } = shopper;
    const { life, secureStore } = phone;
    if (!auth.hasAccount) return;
    const isReady = mayOrder && cart.checkoutReady && cart.lines.size > 0;
    // Without a cart that is ready, only an order left in the journal opens the page; with
    // mayOrder false the cart doesn't count at all.
    if (!isReady && !(await hasJournaledOrder(secureStore, this._account))) return;
    // Reading the journal takes time, in which another page may have opened, the phone died or the
    // shopper signed out.
    if (this._checkout || life.isOver || !auth.hasAccount) return;
    const checkout = new CheckoutController({
      addressLocationsEnabled: false,
      savedAddressesEnabled: false,
      request: (method, path, { body } = {}) => cart.checkoutRequest(method, path, body),
      vault: new SecureCheckoutVault(secureStore, checkoutJournalKey(this._account)),
      clock: life.clock,
    });
    // Kept and listened to before it initializes, so that no second page opens meanwhile and the
    // book reads what initializing shows.
    this._checkout = checkout;
    checkout.addListener(() => this._book.read(checkout));
    await checkout.initialize();
  }

  private async _quote(): Promise<void> {
    const { _checkout: checkout } = this;
    if (!checkout || checkout.busy) return;
    checkout.paymentMethod = this._chance.pick(['online', 'transfer']);
    checkout.changed();
    if (await checkout.quote()) checkout.termsAccepted = true;
  }

  private async _submit(): Promise<void> {
    const { _checkout: checkout } = this;
    if (!checkout) return;
    // Comes before submitting, because the book gives an unknown operation id to the newest wish;
    // afterwards the id would go to the wish before.
    this._book.wished();
    const submitted = checkout.submit();
    // The phone may die before the page says anything.
    this._book.read(checkout);
    await submitted;
    void this._shopper.cart.sync();
  }

  private async _finish(): Promise<void> {
    await this._checkout?.finishReceipt();
    this._leave();
  }

  private _leave(): void {
    // A busy page stays open, and the caller must try again later, as the rounds of the peace do.
    if (this._checkout?.busy) return;
    this._checkout?.dispose();
    this._checkout = undefined;
  }

  /** Nothing breaks any more: whatever is on its way comes to its end. */
  private async _peace(): Promise<void> {
    this._tell('peace');
    this._phone.calm();
    // Outlasts what was sent before the calm: a request can take up to 40 seconds to the shop and
    // its answer as long back.
    await this._world.pass(120_000);
    // Each round takes one step and gives it a minute, for instance recovering in one, finishing
    // the receipt in the next and finding no journal in the third. The calls aren't awaited, since
    // what they wait for comes only while the world's time passes.
    for (let tries = 20; tries > 0; tries--) {
      const { _shopper: shopper, _checkout: checkout } = this;
      if (!shopper.auth.hasAccount) void shopper.signIn(this._account);
      shopper.resolve(false);
      void shopper.cart.sync();
      if (checkout?.receipt) void this._finish();
      else if (checkout?.canRevise) void checkout.reviseRejected().then(() => this._leave());
      else if (checkout?.hasOpenOperation) void checkout.recover().then(() => checkout.retrySubmission());
      else if (checkout) this._leave();
      else if (!(await this._hasJournal())) return;
      else void this._open(false);
      await this._world.pass(60_000);
    }
    this._book.fault ??= { kind: 'stuck', text: this._standing };
  }

  private async _hasJournal(): Promise<boolean> {
    const journal = hasJournaledOrder(this._phone.secureStore, this._account);
    await this._world.pass(1000);
    return journal;
  }

  private get _standing(): string {
    const { busy, message, operation, receipt, rejection } = this._checkout ?? {};
    // The furthest state wins, so a page with both operation and receipt is placed; without a page
    // the result is an empty pair of brackets.
    const state = receipt ? 'placed' : rejection ? 'refused' : operation ? 'open' : '';
    return `(${[busy && 'busy', state, message].filter(Boolean).join(', ')})`;
  }
}
