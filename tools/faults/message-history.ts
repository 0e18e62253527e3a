import type { JsonObject } from '../../app/base/json.ts';
import { AuthMessageGateway } from '../../app/features/messages/message-gateway.ts';
import { MessageStore } from '../../app/features/messages/message-store.ts';
import { MessageThreadController } from '../../app/features/messages/message-thread-controller.ts';
import type { AuthController } from '../../app/features/sign-in/auth-controller.ts';
import { Chance } from './chance.ts';
import type { HistoryEnd } from './history.ts';
import { type FoundFault, Ledger } from './ledger.ts';
import { MessageBook } from './message-book.ts';
import type { OrderHistoryOptions } from './order-history.ts';
import { Phone } from './phone.ts';
import type { ShopGate } from './shop-gate.ts';
import { Shopper } from './shopper.ts';
import { World } from './world.ts';

const pauses = [0, 20, 150, 300, 500, 2000, 30_000] as const;

/** Writes down what leaves the phone. */
class WatchedGateway extends AuthMessageGateway {
  private readonly _book: MessageBook;

  constructor(auth: AuthController, book: MessageBook) {
    super(auth);
    this._book = book;
  }

  override request(method: string, path: string, body?: JsonObject): Promise<JsonObject> {
    if (typeof body?.body === 'string') this._book.sent(this.accountId, body.body);
    return super.request(method, path, body);
  }
}

/**
 * Two shoppers take turns on one phone and write to the support, while the phone dies, the network loses what it
 * likes and the staff closes conversations. Then there is peace, and every message must have arrived once.
 */
export class MessageHistory {
  private readonly _chance: Chance;
  private readonly _world = new World();
  private readonly _ledger = new Ledger();
  private readonly _gate: ShopGate;
  private readonly _accounts: readonly [number, number];
  private readonly _book: MessageBook;
  private readonly _phone: Phone;
  private readonly _tell: (text: string) => void;
  private _shopper!: Shopper;
  private _store!: MessageStore;
  /** The page, while it is open. */
  private _thread: MessageThreadController | undefined;
  private _texts = 0;

  constructor({ seed, gate, host, tell = () => undefined }: OrderHistoryOptions) {
    const { _world: world, _ledger: ledger } = this;
    const start = world.now;
    this._chance = new Chance(seed);
    this._gate = gate;
    const first = gate.enter(world, ledger);
    this._accounts = [first, gate.shop.accounts.create(`other shopper ${first}`, '')];
    this._book = new MessageBook(gate.shop, this._accounts);
    this._tell = (text) => tell(`${((world.now - start) / 1000).toFixed(3).padStart(9)} s  ${text}`);
    const onRestart = () => {
      this._tell('the application starts again');
      this._begin();
    };
    this._phone = new Phone({ name: 'phone', host, gate, world, ledger, chance: this._chance, onRestart });
    this._begin();
  }

  async run(): Promise<HistoryEnd> {
    for (let left = 30 + this._chance.below(50); left > 0; left--) {
      if (!this._phone.life.isOver) this._act();
      await this._world.pass(this._chance.pick(pauses));
    }
    const fault = (await this._peace()) ?? this._book.compare();
    this._phone.life.end();
    if (fault) this._tell(`${fault.kind}: ${fault.text}`);
    const { outcomes } = this._phone;
    return { kills: outcomes.length, edits: this._book.count, outcomes: [outcomes], fault };
  }

  private _begin(): void {
    this._thread = undefined;
    this._shopper = new Shopper(this._phone, this._gate, this._ledger);
    this._store = new MessageStore(this._phone.secureStore);
  }

  private _act(): void {
    const { _chance: chance, _shopper: shopper, _thread: thread } = this;
    const { auth } = shopper;
    const isIn = auth.hasAccount;
    const mayWrite = thread?.ready === true && thread.editable && !thread.closed;
    const acts: readonly (readonly [weight: number, name: string, act: () => unknown])[] = [
      [isIn ? 0 : 30, 'signs in', () => shopper.signIn(chance.pick(this._accounts))],
      [isIn ? 1 : 0, 'signs out', () => this._signOut()],
      [isIn && !thread ? 20 : 0, 'opens a conversation', () => this._open(this._anyConversation())],
      [mayWrite && thread?.body === '' ? 20 : 0, 'writes', () => this._write()],
      [mayWrite && thread?.body !== '' ? 20 : 0, 'sends', () => thread?.send()],
      [thread?.locked ? 8 : 0, 'asks what has become of it', () => thread?.recover()],
      [thread?.locked ? 8 : 0, 'sends it again', () => thread?.retry()],
      [thread?.closed ? 8 : 0, 'goes on', () => thread?.setClosed(false)],
      [thread ? 3 : 0, 'looks for answers', () => thread?.refresh()],
      [thread ? 3 : 0, 'leaves the conversation', () => this._leave()],
      [2, 'will be killed', () => this._phone.doom()],
      [1, 'finds a conversation closed', () => this._serve({ status: 'closed' })],
      [1, 'gets an answer', () => this._serve({ answer: 'answer' })],
    ];
    let luck = chance.next() * acts.reduce((sum, [weight]) => sum + weight, 0);
    const [, name, act] = acts.find(([weight]) => (luck -= weight) < 0) ?? acts[0] ?? [];
    this._tell(`${name} ${this._standing}`);
    // What fails is told on the page.
    Promise.resolve(act?.()).catch(() => undefined);
  }

  private _anyConversation(): number | undefined {
    const known = this._book.conversations(this._shopper.auth.accountId);
    return known[this._chance.below(known.length + 1)];
  }

  private _open(id: number | undefined): void {
    const { auth } = this._shopper;
    const { clock } = this._phone.life;
    this._thread = new MessageThreadController(new WatchedGateway(auth, this._book), this._store, id, {
      clock,
    });
    void this._thread.initialize();
  }

  private _write(): void {
    const text = `message ${++this._texts}`;
    if (this._thread?.threadId === undefined) this._thread?.edit('subject', `about ${text}`);
    this._thread?.edit('body', text);
  }

  private _serve(act: { answer?: string; status?: string }): void {
    const { _thread: thread } = this;
    if (thread?.threadId !== undefined) this._gate.shop.support.serve(thread.threadId, act);
  }

  private _leave(): void {
    this._thread?.flush().catch(() => undefined);
    this._thread?.dispose();
    this._thread = undefined;
  }

  private async _signOut(): Promise<void> {
    this._leave();
    await this._shopper.auth.logout();
  }

  /** Nothing breaks any more: everything that waits in any conversation is brought to its end. */
  private async _peace(): Promise<FoundFault | undefined> {
    this._tell('peace');
    const { _world: world } = this;
    this._phone.calm();
    await world.pass(120_000);
    for (const account of this._accounts) {
      void this._signOut();
      await world.pass(60_000);
      void this._shopper.signIn(account);
      await world.pass(60_000);
      for (const id of [undefined, ...this._book.conversations(account)]) {
        this._open(id);
        if (!(await this._settle())) return { kind: 'stuck', text: this._standing };
        this._leave();
        await world.pass(1000);
      }
    }
    return undefined;
  }

  /** True when nothing waits any more in the open conversation. */
  private async _settle(): Promise<boolean> {
    for (let tries = 10; tries > 0; tries--) {
      await this._world.pass(60_000);
      const { _thread: thread } = this;
      if (!thread?.ready || thread.refreshing) continue;
      this._tell(this._standing);
      if (thread.locked) void thread.recover().then(() => thread.retry());
      else if (thread.body === '') return true;
      else if (thread.closed) void thread.setClosed(false);
      else void thread.send().then(() => thread.refresh());
    }
    return false;
  }

  private get _standing(): string {
    const { scope, busy, locked, closed, body, error } = this._thread ?? {};
    return `(${[scope, busy && 'busy', locked && 'open', closed && 'closed', body, error].filter(Boolean).join(', ')})`;
  }
}
