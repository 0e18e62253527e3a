/*
 * Runs one random history of signing in and reports the fault it ends with, if there is one. Each
 * step draws an act by weight, starts it without waiting for its end, and lets simulated time
 * pass, so acts can overlap each other and the death of the phone. Afterwards trouble is switched
 * off, the shopper is led to a signed-in state, and the shop's session table is compared with the
 * controller's session and the session book. The phone, the book and the chance outlive a restart;
 * the shopper is made anew.
 */
import { NativeMessenger } from '../../app/features/sign-in/native-messenger.ts';
import { Chance } from './chance.ts';
import type { HistoryEnd } from './history.ts';
import { type FoundFault, Ledger } from './ledger.ts';
import { Phone } from './phone.ts';
import { SessionBook } from './session-book.ts';
import type { ShopGate } from './shop-gate.ts';
import { SignInShopper } from './sign-in-shopper.ts';
import { SimulatedHost } from './simulated-host.ts';
import { World } from './world.ts';

export interface WalkOptions {
  readonly seed: number;
  readonly gate: ShopGate;
  /** Hears what happens, for a person who looks for a fault. */
  readonly tell?: ((text: string) => void) | undefined;
}

/**
 * Milliseconds between acts. With 0 the next act starts while the last has hardly begun; 150
 * stands twice and so comes up more often.
 */
const pauses = [0, 20, 50, 150, 150, 300, 500, 2000, 10_000, 60_000, 120_000] as const;
/**
 * Shared by the walks of one process: accounts stay in the shop between walks, so a number must
 * not come back.
 */
let numbers = 0;

/**
 * A shopper walks every road of signing in, with all that can go wrong, and never as the pages want it. Then there
 * is peace: whoever wants to sign in can, and the shop knows no session that the phone has forgotten.
 */
export class SignInWalk {
  private readonly _chance: Chance;
  private readonly _world = new World();
  private readonly _book = new SessionBook();
  private readonly _gate: ShopGate;
  private readonly _phone: Phone;
  private readonly _tell: (text: string) => void;
  /** A phone with an account, another one, and one that is new to the shop. */
  private readonly _numbers: readonly [string, string, string];
  private readonly _start: () => SignInShopper;
  private _shopper: SignInShopper;

  constructor({ seed, gate, tell = () => undefined }: WalkOptions) {
    const { _world: world, _book: book } = this;
    const start = world.now;
    // A second stream, seeded with the inverted bits (5 gives -6). Whether a cut-off call had its
    // effect is drawn here, so it does not shift the draws that choose the acts.
    const luck = new Chance(~seed);
    const chance = new Chance(seed);
    const ledger = new Ledger();
    this._chance = chance;
    this._gate = gate;
    this._tell = (text) => tell(`${((world.now - start) / 1000).toFixed(3).padStart(8)} s  ${text}`);
    gate.enter(world, ledger);
    const { shop } = gate;
    // This walk's book knows nothing of sessions from an earlier walk, so they would be counted as
    // forgotten at the end.
    shop.database.run('DELETE FROM account_sessions');
    this._numbers = [newNumber(), newNumber(), newNumber()];
    // The first two numbers get accounts and the third stays unknown to the shop. Only the first
    // account's id is kept: the messengers belong to it, and so does the Google address in about
    // half of the walks.
    const [account = 0] = this._numbers.slice(0, 2).map((number) => shop.accounts.create(number, 'رهگذر'));
    const email = `walker-${numbers}@mail.example`;
    if (chance.happens(0.5)) shop.accounts.linkGoogle(account, email);
    this._phone = new Phone({
      name: 'phone',
      host: new SimulatedHost(gate, () => luck.happens(0.5)),
      gate,
      world,
      ledger,
      chance,
      // Both callbacks look up the shopper when they run, since it is assigned only after the
      // phone exists. Ending the old client separates the dead run from the one that follows.
      onKill: () => this._shopper.client.end(),
      onRestart: () => {
        this._tell('the application starts again');
        this._shopper = this._start();
      },
    });
    const options = { phone: this._phone, shop, chance, book, email, account };
    this._start = () => new SignInShopper(options);
    this._shopper = this._start();
  }

  async run(): Promise<HistoryEnd> {
    // At least 8 rounds. A round in which the phone is dead has no act, but its time passes all
    // the same.
    for (let left = 8 + this._chance.below(16); left > 0; left--) {
      if (!this._phone.life.isOver) this._act();
      await this._world.pass(this._chance.pick(pauses));
    }
    const fault = await this._peace();
    this._phone.life.end();
    if (fault) this._tell(`${fault.kind}: ${fault.text}`);
    const { outcomes } = this._phone;
    return { kills: outcomes.length, edits: 0, outcomes: [outcomes], fault };
  }

  private _act(): void {
    const { _chance: chance, _shopper: shopper } = this;
    const { auth } = shopper;
    const { hasAccount: isIn, challenge, registrationGrant: grant } = auth;
    const number = chance.pick(this._numbers);
    const acts: readonly (readonly [weight: number, name: string, act: () => unknown])[] = [
      [isIn ? 0 : 8, `asks for a code to ${number}`, () => auth.requestOtp(number, false)],
      [challenge ? 8 : 0, 'types the code', () => shopper.typeCode()],
      [challenge ? 2 : 0, 'types another code', () => auth.verifyOtp('000000', { linkConsent: true })],
      [challenge ? 3 : 0, 'asks for it again', () => auth.requestOtp(challenge?.phone ?? '', true)],
      [challenge || grant ? 2 : 0, 'goes back to the phone', () => auth.resetChallenge()],
      [grant ? 10 : 0, 'opens an account', () => shopper.register()],
      [isIn ? 0 : 4, 'takes Google', () => auth.signInWithGoogle()],
      [isIn ? 0 : 3, 'takes Telegram', () => shopper.useMessenger(NativeMessenger.telegram)],
      [isIn ? 0 : 3, 'takes Bale', () => shopper.useMessenger(NativeMessenger.bale)],
      [isIn ? 6 : 0, `changes to ${number}`, () => shopper.changeAccount(number)],
      [isIn ? 2 : 0, 'proves who this is', () => auth.reauthenticateGoogle()],
      [isIn ? 5 : 0, 'signs out', () => shopper.signOut()],
      // A link from outside takes the page away, whatever it is doing.
      [auth.busy ? 8 : 2, 'leaves', () => shopper.leave()],
      [3, 'will be killed', () => this._phone.doom()],
    ];
    // Signed in, idle and without challenge or grant, the weights add up to 18. A draw of 0.5
    // gives 9; changing the account takes 6, proving who this is takes 2, and signing out takes 5
    // and brings it below zero, so that act is chosen. A weight of 0 can never bring it below
    // zero, which is how an act is ruled out.
    let luck = chance.next() * acts.reduce((sum, [weight]) => sum + weight, 0);
    const [, name, act] = acts.find(([weight]) => (luck -= weight) < 0) ?? acts[0] ?? [];
    this._tell(`${name} (${this._standing})`);
    // What cannot be done now, the pages would not have offered.
    Promise.resolve(act?.()).catch(() => undefined);
  }

  /** Nothing breaks any more: the shopper signs in, and the books are compared. */
  private async _peace(): Promise<FoundFault | undefined> {
    const { _world: world, _phone: phone } = this;
    phone.calm();
    this._tell('peace');
    await world.pass(120_000);
    this._shopper.leave();
    await world.pass(1000);
    for (let tries = 20; tries > 0; tries--) {
      const { auth } = this._shopper;
      // By now even the first try has had two minutes of calm and a second after leaving, so work
      // still going on counts as never ending.
      if (auth.busy) return { kind: 'stuck', text: `busy: ${this._standing}` };
      // A session that has ended elsewhere is found out by the first question.
      if (auth.hasAccount) void auth.refreshProfile().catch(() => undefined);
      else this._goOn(tries);
      await world.pass(70_000);
      // The controller's word is not enough: the shop must still have the session, or the next try
      // goes on.
      if (auth.hasAccount && this._openSessions.includes(auth.sessionId ?? '')) return this._compare();
    }
    return { kind: 'stuck', text: `${this._shopper.auth.error}: ${this._standing}` };
  }

  /** The next step of somebody who wants to be signed in. */
  private _goOn(tries: number): void {
    const { auth } = this._shopper;
    const [number] = this._numbers;
    this._tell(`goes on (${this._standing})`);
    // Tries 18, 12 and 6 start over, which gets out of a challenge that keeps failing. In the
    // other tries the order matters: a Google continuation is settled before a registration, and a
    // code is typed only while its challenge lasts.
    if (tries % 6 === 0) auth.resetChallenge();
    else if (auth.googleContinuationExpired || (auth.googleContinuation && !auth.googlePhoneRequestReady)) {
      void auth.cancelGoogleContinuation();
    } else if (auth.registrationReady) void this._shopper.register();
    else if (auth.registrationGrant) auth.resetChallenge();
    else if (auth.challenge && auth.challenge.expiresAt > this._world.now) void this._shopper.typeCode();
    else void auth.requestOtp(number, false);
  }

  private async _compare(): Promise<FoundFault | undefined> {
    await this._world.pass(60_000);
    const { sessionId } = this._shopper.auth;
    // The minute before lets requests under way reach the shop. After it, each open session must
    // be the current one or be excused by the book.
    const forgotten = this._openSessions.filter((id) => id !== sessionId && !this._book.excuses(id));
    return forgotten.length > 0 ? { kind: 'forgotten', text: forgotten.join(', ') } : undefined;
  }

  private get _openSessions(): string[] {
    return this._gate.shop.database.all('SELECT id FROM account_sessions').map(({ id }) => String(id));
  }

  private get _standing(): string {
    const { auth } = this._shopper;
    const { hasAccount, busy, challenge, registrationGrant, googleContinuation, googleContinuationExpired } =
      auth;
    const standing = {
      hasAccount,
      busy,
      challenge,
      registrationGrant,
      googleContinuation,
      googleContinuationExpired,
    };
    // Only the names of what holds are told, not the values: a busy shopper with an account gives
    // "hasAccount, busy".
    return Object.entries(standing)
      .flatMap(([name, holds]) => (holds ? [name] : []))
      .join(', ');
  }
}

function newNumber(): string {
  return `+98990${String(++numbers).padStart(7, '0')}`;
}
