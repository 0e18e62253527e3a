/*
 * Plays two accounts taking turns on one phone through random acts on simulated time, and checks
 * notices and registrations on the way. The shop's events say whose order each event id tells of;
 * pushes and the live connection bring these ids to the application, and whatever is then shown,
 * by it or by the phone itself, ends in one method that looks for doubles and wrong readers. The
 * shop's listeners must be in place before orders are placed, or the owners would be unknown. At
 * the end a last order must reach the shopper.
 */
import { AccountNews } from '../../app/app-state/events/account-news.ts';
import { OrderHints } from '../../app/app-state/events/order-hints.ts';
import { PushController } from '../../app/features/push/push-controller.ts';
import { Chance } from './chance.ts';
import type { HistoryEnd } from './history.ts';
import { type FoundFault, Ledger } from './ledger.ts';
import type { OrderHistoryOptions } from './order-history.ts';
import { Phone } from './phone.ts';
import { PushPhone } from './push-phone.ts';
import type { ShopGate } from './shop-gate.ts';
import { Shopper } from './shopper.ts';
import { World } from './world.ts';

const pauses = [0, 20, 150, 300, 500, 2000, 30_000] as const;

/**
 * Two shoppers take turns on one phone that tells of their orders, while it dies, the network loses what it likes and
 * push messages come twice. No notice may be shown twice or to the other one, and the shop may never have registrations
 * of two sessions for the phone.
 */
export class PushHistory {
  private readonly _chance: Chance;
  private readonly _world = new World();
  private readonly _ledger = new Ledger();
  private readonly _gate: ShopGate;
  private readonly _accounts: readonly [number, number];
  private readonly _phone: Phone;
  private readonly _pushes: PushPhone;
  private readonly _tell: (text: string) => void;
  /** Whose order each event tells of. */
  private readonly _events = new Map<string, number>();
  private readonly _shown = new Set<string>();
  /** By the phone itself, or by an earlier run of the application. */
  private readonly _shownByOthers = new Set<string>();
  /**
   * Kept for each account and outside the application, so a restart or sign-out doesn't lose a
   * consent.
   */
  private readonly _consents = new Set<number>();
  private _shopper!: Shopper;
  /** Both only when it is known who is signed in. */
  private _push: PushController | undefined;
  private _hints: OrderHints | undefined;
  /**
   * The phone's calm doesn't reach the pushes, which are planned here, so they need a flag of
   * their own.
   */
  private _isCalm = false;

  constructor({ seed, gate, host, tell = () => undefined }: OrderHistoryOptions) {
    const { _world: world, _ledger: ledger } = this;
    const start = world.now;
    this._chance = new Chance(seed);
    this._gate = gate;
    const first = gate.enter(world, ledger);
    this._accounts = [first, gate.shop.accounts.create(`other shopper ${first}`, '')];
    this._tell = (text) => tell(`${((world.now - start) / 1000).toFixed(3).padStart(9)} s  ${text}`);
    this._pushes = new PushPhone((eventId) => this._show(eventId, undefined));
    this._phone = new Phone({
      name: `phone of ${first}`,
      host,
      gate,
      world,
      ledger,
      chance: this._chance,
      // Comes as soon as the life ends, while the restart follows 500 ms or more later; pushes in
      // between meet a closed push phone.
      onKill: () => this._pushes.close(),
      onRestart: () => {
        this._tell('the application starts again');
        this._begin();
      },
    });
    this._begin();
  }

  async run(): Promise<HistoryEnd> {
    const { pushInstallations, events } = this._gate.shop;
    const stops = [
      pushInstallations.listen((push) => {
        // Each copy draws its own delay, so two copies can come in either order, almost 5 seconds
        // apart, and after a sign-out or kill that followed the order.
        const isDoubled = !this._isCalm && this._chance.happens(0.3);
        for (let copies = isDoubled ? 2 : 1; copies > 0; copies--) {
          const delayMs = this._chance.below(this._isCalm ? 100 : 5000);
          this._world.plan(delayMs, () => this._pushes.receive(push));
        }
      }),
      events.listen(({ kind, account, eventId }) => {
        if (kind !== 'order.updated' || account === undefined) return;
        this._events.set(eventId, account);
        // The live connection tells it too, at times.
        const isHeard = account === this._shopper.auth.accountId && this._chance.happens(0.5);
        if (isHeard && !this._phone.life.isOver) this._hints?.announce(kind, eventId);
      }),
    ];
    for (let left = 30 + this._chance.below(50); left > 0 && !this._ledger.fault; left--) {
      if (!this._phone.life.isOver) this._act();
      await this._world.pass(this._chance.pick(pauses));
      this._checkRegistrations();
    }
    // A fault in the ledger makes the peace needless. The ledger is asked again after it, because
    // notices and registrations report there and not through the returned value.
    const fault = this._ledger.fault ?? (await this._peace()) ?? this._ledger.fault;
    for (const stop of stops) stop();
    this._phone.life.end();
    if (fault) this._tell(`${fault.kind}: ${fault.text}`);
    const { outcomes } = this._phone;
    return { kills: outcomes.length, edits: this._events.size, outcomes: [outcomes], fault };
  }

  private _begin(): void {
    this._push = undefined;
    this._hints = undefined;
    for (const eventId of this._shown) this._shownByOthers.add(eventId);
    const { life } = this._phone;
    const shopper = new Shopper(this._phone, this._gate, this._ledger);
    this._shopper = shopper;
    void shopper.restored.then(() => {
      // The phone may have died before the session was restored; the next start then listens for
      // itself.
      if (!life.isOver) this._listen();
    });
  }

  private _listen(): void {
    const { life } = this._phone;
    const { clock } = life;
    const { auth } = this._shopper;
    this._push = new PushController({
      auth,
      clock,
      secureStore: this._phone.secureStore,
      transport: this._pushes.open(),
      enabled: () => true,
      consent: () => this._consents.has(auth.accountId),
      notificationsEnabled: () => true,
      // Looks up the hints only when a push comes, since they are made after the controller and
      // need it themselves.
      receive: ({ kind, eventId }) => this._hints?.announce(kind, eventId),
    });
    const pushes = { controller: this._push };
    const bootstrap = { capability: () => true };
    // Holds only a few parts of a hub; the cast silences the compiler, so a further part that
    // AccountNews came to use would be missing only at run time.
    const hub = { auth, bootstrap, pushes, notify: () => undefined };
    const news = new AccountNews(hub as unknown as ConstructorParameters<typeof AccountNews>[0], clock);
    this._hints = new OrderHints({ auth, foreground: true, bootstrap, news, pushes }, clock);
    this._hints.notices.listen(({ eventId }) => {
      if (!life.isOver) this._show(eventId, auth.accountId);
    });
    void this._push.synchronize();
  }

  private _act(): void {
    const { _chance: chance, _shopper: shopper } = this;
    const { auth } = shopper;
    const isIn = auth.hasAccount;
    const acts: readonly (readonly [weight: number, name: string, act: () => unknown])[] = [
      [isIn ? 0 : 30, 'signs in', () => shopper.signIn(chance.pick(this._accounts))],
      [isIn ? 4 : 0, 'signs out', () => auth.logout()],
      [isIn ? 8 : 0, 'changes her mind about notices', () => this._choose(chance.happens(0.8))],
      [15, 'an order goes on', () => this._order(chance.pick(this._accounts))],
      [2, 'the installation gets another id', () => this._rename()],
      [2, 'will be killed', () => this._phone.doom()],
    ];
    // An act is chosen by taking weights off the draw until it falls below zero. Signed in, the
    // weights are 0, 4, 8, 15, 2 and 2, in all 31: a draw of 0.3 gives 9.3, signing out leaves
    // 5.3, and changing her mind brings it to -2.7.
    let luck = chance.next() * acts.reduce((sum, [weight]) => sum + weight, 0);
    const [, name, act] = acts.find(([weight]) => (luck -= weight) < 0) ?? acts[0] ?? [];
    this._tell(`${name} (${auth.accountId}, ${this._push?.status})`);
    // What fails is told on the page.
    Promise.resolve(act?.()).catch(() => undefined);
  }

  private _choose(isWanted: boolean): void {
    const { accountId } = this._shopper.auth;
    // The consent is changed first, because the controller can ask for it as soon as it
    // synchronizes.
    if (isWanted) this._consents.add(accountId);
    else this._consents.delete(accountId);
    void this._push?.synchronize({ requestPermission: isWanted, retry: true });
  }

  private _order(account: number): void {
    this._gate.shop.orders.place(account, { status: 'processing' });
  }

  private _rename(): void {
    this._pushes.target = `installation-${this._chance.below(1e9)}-renamed`;
    this._pushes.transport?.installationIds.add(this._pushes.target);
  }

  /** A notice is there to be seen; `account` is whoever looks at the application. */
  private _show(eventId: string, account: number | undefined): void {
    const owner = this._events.get(eventId);
    this._tell(`shows ${eventId} of ${owner}${account === undefined ? ' by itself' : ''}`);
    // Without a registration the application can't ask the phone what others have shown, nor tell what it shows.
    const isBound = account === undefined || this._push?.status === 'ready';
    // A second showing counts as double if the phone shows it itself or the registration is ready.
    // An unregistered application is excused only for what others have shown: a notice from an
    // earlier run may come again, one that this run showed while registered may not.
    if (this._shown.has(eventId) && (isBound || !this._shownByOthers.has(eventId)))
      this._ledger.report('doubled', `${eventId} was shown twice`);
    if (account !== undefined && account !== owner)
      this._ledger.report('apart', `${eventId} of ${owner} was shown to ${account}`);
    // What an unregistered application shows isn't noted, so showing it later doesn't count as the
    // second time.
    if (isBound) this._shown.add(eventId);
    if (account === undefined) this._shownByOthers.add(eventId);
  }

  private _checkRegistrations(): void {
    const { pushInstallations } = this._gate.shop;
    const sessions = new Set(
      this._accounts.flatMap((account) => pushInstallations.of(account).map(({ session }) => session)),
    );
    // Several registrations of one session count once; two sessions are too many even when both
    // belong to the same account.
    if (sessions.size > 1) this._ledger.report('forgotten', 'Two sessions are registered for one phone');
  }

  /** Nothing breaks any more: the phone is registered, or waits for a session that nobody can end; notices arrive. */
  private async _peace(): Promise<FoundFault | undefined> {
    this._tell('peace');
    this._isCalm = true;
    this._phone.calm();
    const { _world: world } = this;
    await world.pass(120_000);
    const [account] = this._accounts;
    void this._shopper.auth.logout().catch(() => undefined);
    await world.pass(60_000);
    void this._shopper.signIn(account);
    await world.pass(60_000);
    // Needs the sign-in to be over, because the consent goes to the account that is signed in now.
    this._choose(true);
    await world.pass(600_000);
    this._checkRegistrations();
    const { status, cleanupPending } = this._push ?? {};
    // Accepted as an end, without the last order, since an unregistered phone isn't owed its
    // notice.
    if (status === 'unavailable' && cleanupPending) return undefined;
    if (status !== 'ready') return { kind: 'stuck', text: `Push is ${status}` };
    this._order(account);
    // A map keeps the order of insertion, so the last key is the order just placed, provided that
    // the shop tells its listeners before placing returns.
    const newest = [...this._events.keys()].at(-1) ?? '';
    await world.pass(10_000);
    return this._shown.has(newest) ? undefined : { kind: 'lost', text: `${newest} was never shown` };
  }
}
