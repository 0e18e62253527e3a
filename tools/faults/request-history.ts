import type { JsonObject } from '../../app/base/json.ts';
import { objectMap, textForm } from '../../app/base/json.ts';
import { ChosenFiles } from '../../app/features/requests/chosen-files.testing.ts';
import { RequestController } from '../../app/features/requests/request-controller.ts';
import { RequestDraftStore } from '../../app/features/requests/request-draft-store.ts';
import { createRequestFilePicker } from '../../app/features/requests/request-file-picker.ts';
import { AuthRequestGateway } from '../../app/features/requests/request-gateway.ts';
import { requestForms } from '../../sample-shop/state/request-forms.ts';
import { Chance } from './chance.ts';
import type { HistoryEnd } from './history.ts';
import { type FoundFault, Ledger } from './ledger.ts';
import type { OrderHistoryOptions } from './order-history.ts';
import { Phone } from './phone.ts';
import { RequestBook } from './request-book.ts';
import type { ShopGate } from './shop-gate.ts';
import { Shopper } from './shopper.ts';
import { World } from './world.ts';

const pauses = [0, 20, 150, 300, 500, 2000, 30_000] as const;

/** Tells what leaves the phone. */
class WatchedGateway extends AuthRequestGateway {
  onRequest: (fields: JsonObject) => void = () => undefined;

  override json(
    method: string,
    path: string,
    options: { authenticated?: boolean; body?: JsonObject } = {},
  ): Promise<JsonObject> {
    if (method === 'POST' && path === '/requests') this.onRequest(objectMap(options.body?.fields));
    return super.json(method, path, options);
  }
}

/**
 * Two shoppers take turns on one phone and order boards, each with a file that travels in pieces, while the phone
 * dies, the network loses what it likes, uploads are forgotten and forms change. Then there is peace, and every board
 * must have been ordered once, with its whole file.
 */
export class RequestHistory {
  private readonly _chance: Chance;
  private readonly _world = new World();
  private readonly _ledger = new Ledger();
  private readonly _gate: ShopGate;
  private readonly _accounts: readonly [number, number];
  private readonly _book: RequestBook;
  private readonly _files = new ChosenFiles();
  private readonly _phone: Phone;
  private readonly _tell: (text: string) => void;
  private _shopper!: Shopper;
  private _store!: RequestDraftStore;
  /** The page, while it is open. */
  private _form: RequestController | undefined;
  private _boards = 0;
  private _revisions = 0;

  constructor({ seed, gate, host, tell = () => undefined }: OrderHistoryOptions) {
    const { _world: world, _ledger: ledger } = this;
    const start = world.now;
    this._chance = new Chance(seed);
    this._gate = gate;
    const first = gate.enter(world, ledger);
    this._accounts = [first, gate.shop.accounts.create(`other shopper ${first}`, '')];
    this._book = new RequestBook(gate.shop, this._accounts);
    gate.shop.requests.forms = requestForms;
    gate.shop.requests.chunkSize = 1 + this._chance.below(400);
    this._tell = (text) => tell(`${((world.now - start) / 1000).toFixed(3).padStart(9)} s  ${text}`);
    const onRestart = () => {
      this._tell('the application starts again');
      this._begin();
    };
    this._phone = new Phone({ name: 'phone', host, gate, world, ledger, chance: this._chance, onRestart });
    this._begin();
  }

  async run(): Promise<HistoryEnd> {
    for (let left = 40 + this._chance.below(60); left > 0; left--) {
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
    this._form = undefined;
    this._shopper = new Shopper(this._phone, this._gate, this._ledger);
    this._store = new RequestDraftStore(this._phone.secureStore);
  }

  private _act(): void {
    const { _chance: chance, _shopper: shopper, _form: form } = this;
    const isIn = shopper.auth.hasAccount;
    const { draft } = form ?? {};
    const mayWrite = form?.editable === true;
    const isNamed = textForm(draft?.values.board_name) !== '';
    const acts: readonly (readonly [weight: number, name: string, act: () => unknown])[] = [
      [isIn ? 0 : 30, 'signs in', () => shopper.signIn(chance.pick(this._accounts))],
      [isIn ? 1 : 0, 'signs out', () => this._signOut()],
      [isIn && !form ? 20 : 0, 'opens the form', () => this._open()],
      [form && !form.ready && !form.busy ? 20 : 0, 'tries again', () => form?.initialize()],
      [mayWrite && !isNamed ? 30 : 0, 'describes a board', () => this._describe()],
      [mayWrite && isNamed ? 2 : 0, 'changes her mind', () => form?.change('notes', String(chance.next()))],
      [mayWrite && !draft?.attachment ? 30 : 1, 'chooses a file', () => this._choose()],
      [mayWrite && draft?.attachment ? 1 : 0, 'takes the file away', () => form?.removeFile()],
      [mayWrite && draft?.attachment ? 30 : 0, 'sends it', () => form?.submit()],
      [form?.busy ? 4 : 0, 'pauses', () => form?.pause()],
      [draft?.state === 'uncertain' ? 15 : 0, 'asks what has become of it', () => form?.resolveSubmission()],
      [draft?.state === 'submitted' ? 20 : 0, 'begins a new one', () => form?.startNew()],
      [form ? 3 : 0, 'leaves the form', () => this._leave()],
      [3, 'will be killed', () => this._phone.doom()],
      [1, 'finds her upload forgotten', () => this._forget()],
      [1, 'finds another form', () => this._changeForms()],
    ];
    let luck = chance.next() * acts.reduce((sum, [weight]) => sum + weight, 0);
    const [, name, act] = acts.find(([weight]) => (luck -= weight) < 0) ?? acts[0] ?? [];
    this._tell(`${name} ${this._standing}`);
    // What fails is told on the page.
    Promise.resolve(act?.()).catch(() => undefined);
  }

  private _open(): void {
    const gateway = new WatchedGateway(this._shopper.auth);
    const form = new RequestController({
      picker: createRequestFilePicker(this._files.platform),
      formType: 'pcb',
      gateway,
      contactDefaults: { contact_name: 'shopper', mobile: '09120000000' },
      store: this._store,
      clock: this._phone.life.clock,
    });
    gateway.onRequest = (fields) => {
      const file = this._files.stored.get(form.draft?.attachment?.path ?? '');
      this._book.sent(textForm(fields.board_name), { account: gateway.owner, file });
    };
    this._form = form;
    void form.initialize();
  }

  private _describe(): void {
    const values = {
      board_name: `board ${++this._boards}`,
      board_width: '50',
      board_height: '20',
      consent: 'yes',
    };
    for (const [key, value] of Object.entries(values)) this._form?.change(key, value);
  }

  private async _choose(): Promise<void> {
    const { _chance: chance } = this;
    const bytes = Uint8Array.from({ length: 1 + chance.below(1500) }, () => chance.below(256));
    this._files.choice = { name: 'board.zip', bytes };
    await this._form?.pickFile();
  }

  private _forget(): void {
    const upload = this._form?.draft?.attachment?.uploadId;
    for (const account of this._accounts) this._gate.shop.requests.dropUpload(account, upload ?? '');
  }

  private _changeForms(): void {
    const revision = `revision ${++this._revisions}`;
    this._gate.shop.requests.forms = requestForms.map((form) => ({ ...form, revision }));
  }

  private _leave(): void {
    this._form?.pause();
    this._form?.flush().catch(() => undefined);
    this._form?.dispose();
    this._form = undefined;
  }

  private async _signOut(): Promise<void> {
    this._leave();
    await this._shopper.auth.logout();
  }

  /** Nothing breaks any more: what each of them has begun is brought to its end. */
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
      this._open();
      if (!(await this._settle())) return { kind: 'stuck', text: this._standing };
    }
    return undefined;
  }

  /** True when the shop has what was begun. */
  private async _settle(): Promise<boolean> {
    for (let tries = 10; tries > 0; tries--) {
      await this._world.pass(60_000);
      const { _form: form } = this;
      this._tell(this._standing);
      if (!form?.draft || form.busy) void form?.initialize();
      else if (form.draft.state === 'submitted') return true;
      else if (form.draft.state === 'uncertain') void form.resolveSubmission();
      else if (textForm(form.draft.values.board_name) === '') return true;
      else if (!form.draft.attachment) void this._choose();
      else void form.submit();
    }
    return false;
  }

  private get _standing(): string {
    const { busy, draft, message } = this._form ?? {};
    const { state, attachment, values } = draft ?? {};
    const file = attachment && `${attachment.offset}/${attachment.size}`;
    return `(${[textForm(values?.board_name), state, busy && 'busy', file, message].filter(Boolean).join(', ')})`;
  }
}
