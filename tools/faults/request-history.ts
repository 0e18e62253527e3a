/*
 * Lets chance drive the request form through ordering, pausing, leaving and coming back, while the
 * shop forgets uploads and renews its forms. Each opened form gets a gateway that enters every
 * order in the book before it is sent, and a draft store that outlasts the form. The acts on offer
 * follow from the form's present state. Settling at the end opens a form once more and pushes a
 * remaining draft on until it is submitted or turns out to be unnamed.
 */
import type { JsonObject } from '../../app/base/json.ts';
import { objectMap, textForm } from '../../app/base/json.ts';
import { ChosenFiles } from '../../app/features/requests/chosen-files.testing.ts';
import { RequestController } from '../../app/features/requests/request-controller.ts';
import { RequestDraftStore } from '../../app/features/requests/request-draft-store.ts';
import { createRequestFilePicker } from '../../app/features/requests/request-file-picker.ts';
import { AuthRequestGateway } from '../../app/features/requests/request-gateway.ts';
import { requestForms } from '../../sample-shop/state/request-forms.ts';
import type { OrderHistoryOptions } from './order-history.ts';
import { type Act, PhoneHistory } from './phone-history.ts';
import { RequestBook } from './request-book.ts';

/** Tells what leaves the phone. */
class WatchedGateway extends AuthRequestGateway {
  onRequest: (fields: JsonObject) => void = () => undefined;

  override json(
    method: string,
    path: string,
    options: { authenticated?: boolean; body?: JsonObject } = {},
  ): Promise<JsonObject> {
    // The order is told before it travels. If it were told only after the answer, an order that
    // the shop took but whose answer got lost would be unknown to the book, which would then count
    // it as doubled.
    if (method === 'POST' && path === '/requests') this.onRequest(objectMap(options.body?.fields));
    return super.json(method, path, options);
  }
}

/**
 * Two shoppers of one phone order boards, each with a file that travels in pieces, while uploads are forgotten and
 * forms change. In the end every board must have been ordered once, with its whole file.
 */
export class RequestHistory extends PhoneHistory {
  protected readonly book: RequestBook;
  private readonly _files = new ChosenFiles();
  private _store!: RequestDraftStore;
  /** The page, while it is open. */
  private _form: RequestController | undefined;
  private _boards = 0;
  private _revisions = 0;

  constructor(options: OrderHistoryOptions) {
    super(options);
    // The shop is shared with other histories, and an earlier one may have left changed forms and
    // another piece size behind, so both are set anew. With pieces of 300 bytes, a file of 1000
    // travels in four.
    const { requests } = this.gate.shop;
    this.book = new RequestBook(this.gate.shop, this.accounts);
    requests.forms = requestForms;
    requests.chunkSize = 1 + this.chance.below(400);
  }

  /**
   * Must run before a form is opened, since the store is made here. The old form is dropped
   * without a pause or a flush, unlike in leave(), so only what has reached the phone's secure
   * store carries over.
   */
  protected begin(): void {
    this._form = undefined;
    this._store = new RequestDraftStore(this.phone.secureStore);
  }

  /**
   * The number before each act is 0 where the form's state rules the act out. Steps that bring an
   * order forward get high numbers, and those that undo one get low ones. Choosing a file keeps a
   * 1 even without a form; the choice is then set but nothing is picked.
   */
  protected acts(): readonly Act[] {
    const { chance, _form: form } = this;
    const isIn = this.shopper.auth.hasAccount;
    const { draft } = form ?? {};
    const mayWrite = form?.editable === true;
    const isNamed = textForm(draft?.values.board_name) !== '';
    return [
      [isIn && !form ? 20 : 0, 'opens the form', () => this._open()],
      [form && !form.ready && !form.busy ? 20 : 0, 'tries again', () => form?.initialize()],
      [mayWrite && !isNamed ? 30 : 0, 'describes a board', () => this._describe()],
      [mayWrite && isNamed ? 2 : 0, 'changes her mind', () => form?.change('notes', String(chance.next()))],
      [mayWrite && !draft?.attachment ? 30 : 1, 'chooses a file', () => this._choose()],
      [mayWrite && draft?.attachment ? 1 : 0, 'takes the file away', () => form?.removeFile()],
      [mayWrite && draft?.attachment ? 30 : 0, 'sends it', () => form?.submit()],
      [form?.busy ? 4 : 0, 'pauses', () => form?.pause()],
      [draft?.state === 'uncertain' ? 15 : 0, 'asks what has become of it', () => form?.resolveSubmission()],
      [form?.isCutOff ? 15 : 0, 'has the line back', () => form?.heal()],
      [draft?.state === 'submitted' ? 20 : 0, 'begins a new one', () => form?.startNew()],
      [form ? 3 : 0, 'leaves the form', () => this.leave()],
      [1, 'finds her upload forgotten', () => this._forget()],
      [1, 'finds another form', () => this._changeForms()],
    ];
  }

  private _open(): void {
    const gateway = new WatchedGateway(this.shopper.auth);
    const form = new RequestController({
      picker: createRequestFilePicker(this._files.platform),
      formType: 'pcb',
      gateway,
      contactDefaults: { contact_name: 'shopper', mobile: '09120000000' },
      store: this._store,
      clock: this.phone.life.clock,
    });
    // Draft and file are looked up when the order leaves, not when the form opens, because the
    // file may have been exchanged by then. Sending a board again overwrites its entry, so the
    // book holds the file of the latest attempt.
    gateway.onRequest = (fields) => {
      const file = this._files.stored.get(form.draft?.attachment?.path ?? '');
      this.book.sent(textForm(fields.board_name), { account: gateway.owner, file });
    };
    this._form = form;
    void form.initialize();
  }

  /**
   * The counter belongs to the history and not to the form, so names go on as "board 1", "board 2"
   * across forms. The book relies on this, as it finds orders by name alone.
   */
  private _describe(): void {
    const values = {
      board_name: `board ${++this._boards}`,
      board_width: '50',
      board_height: '20',
      consent: 'yes',
    };
    for (const [key, value] of Object.entries(values)) this._form?.change(key, value);
  }

  /**
   * The choice must be set before the picker is asked. Every file has the same name and at least
   * one byte; its random content is what lets the book notice a wrong or incomplete file.
   */
  private async _choose(): Promise<void> {
    const { chance } = this;
    const bytes = Uint8Array.from({ length: 1 + chance.below(1500) }, () => chance.below(256));
    this._files.choice = { name: 'board.zip', bytes };
    await this._form?.pickFile();
  }

  /**
   * The upload is dropped for every account of the phone, without asking which of them owns it.
   */
  private _forget(): void {
    const upload = this._form?.draft?.attachment?.uploadId;
    for (const account of this.accounts) this.gate.shop.requests.dropUpload(account, upload ?? '');
  }

  /**
   * Each change starts from the original forms and replaces only the revision in copies, so the
   * shared constant stays as it is for the next history.
   */
  private _changeForms(): void {
    const revision = `revision ${++this._revisions}`;
    this.gate.shop.requests.forms = requestForms.map((form) => ({ ...form, revision }));
  }

  /**
   * Nobody waits for the flush: the form is disposed of at once, and a failure to store is
   * swallowed instead of becoming an unhandled rejection.
   */
  protected leave(): void {
    this._form?.pause();
    this._form?.flush().catch(() => undefined);
    this._form?.dispose();
    this._form = undefined;
  }

  /**
   * Every round lets 60,000 of the world's time pass and then starts at most one step, whose
   * result the next round sees. A named draft without a file, once loaded, needs three: choose,
   * submit, find it submitted. A draft without a name counts as settled, since nothing was ordered
   * with it. After ten rounds without such an end the answer is false.
   */
  protected async settle(): Promise<boolean> {
    this._open();
    for (let tries = 10; tries > 0; tries--) {
      await this.world.pass(60_000);
      const { _form: form } = this;
      this.tell(this.standing);
      if (!form?.draft || form.busy) void form?.initialize();
      else if (form.draft.state === 'submitted') return true;
      else if (form.draft.state === 'uncertain') void form.resolveSubmission();
      else if (textForm(form.draft.values.board_name) === '') return true;
      else if (!form.draft.attachment) void this._choose();
      else void form.submit();
    }
    return false;
  }

  /**
   * Parts that are missing or false drop out: an idle form with 300 of 1000 bytes uploaded and no
   * message may give "(board 3, uncertain, 300/1000)", and no form at all gives "()".
   */
  protected get standing(): string {
    const { busy, draft, message } = this._form ?? {};
    const { state, attachment, values } = draft ?? {};
    const file = attachment && `${attachment.offset}/${attachment.size}`;
    return `(${[textForm(values?.board_name), state, busy && 'busy', file, message].filter(Boolean).join(', ')})`;
  }
}
