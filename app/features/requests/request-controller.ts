import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import { isJsonObject, type JsonObject, type JsonValue, objectList, textForm } from '../../base/json.ts';
import { requestUuid } from '../../base/uuid.ts';
import { errorMessage } from '../../data/error-message.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { isPassing, neverArrived } from '../../data/shop-failures.ts';
import { AttachmentUpload } from './attachment-upload.ts';
import { contactKeys } from './contact-defaults.ts';
import type { RequestAttachment } from './request-attachment.ts';
import { clampStage, RequestDraft } from './request-draft.ts';
import { type RequestDraftStore, UnreadableRecord } from './request-draft-store.ts';
import type { NativeRequestFilePicker } from './request-file-picker.ts';
import { fieldValue, RequestFormSchema } from './request-form-schema.ts';
import type { AuthRequestGateway } from './request-gateway.ts';

const saveDelayMs = 350;
/** Under this key a row keeps its name; it is never sent. */
export const rowId = '_row_id';

interface RequestControllerOptions {
  readonly picker: NativeRequestFilePicker;
  /** "pcb" for a board to be made, "foreign" for parts to be found. */
  readonly formType: string;
  readonly gateway: AuthRequestGateway;
  /** What the account knows of the shopper, by field key. */
  readonly contactDefaults: JsonObject;
  readonly store: RequestDraftStore;
  readonly clock?: Clock;
}

/**
 * One request of a shopper, from its first word to the shop's receipt. It is stored before it is sent, under an
 * idempotency key that stays until something is changed: an answer that got lost never makes a second request.
 */
export class RequestController extends ChangeNotifier {
  readonly formType: string;
  readonly owner: number;
  schema: RequestFormSchema | undefined;
  draft: RequestDraft | undefined;
  busy = false;
  ready = false;
  /** The form is the one of the last visit, because the shop was out of reach. */
  offline = false;
  message: string | undefined;
  fieldErrors: ReadonlyMap<string, string> = new Map();
  paused = false;
  /** The form, or the outcome of a submission, could not be asked for. */
  isCutOff = false;
  private readonly _gateway: AuthRequestGateway;
  private readonly _store: RequestDraftStore;
  private readonly _picker: NativeRequestFilePicker;
  private readonly _contactDefaults: JsonObject;
  private readonly _clock: Clock;
  private readonly _isSameSession: () => boolean;
  private readonly _attachmentUpload: AttachmentUpload;
  private _saveTimer: Timer | undefined;

  constructor({ picker, formType, gateway, contactDefaults, store, clock }: RequestControllerOptions) {
    super();
    this.formType = formType;
    this.owner = gateway.owner;
    this._gateway = gateway;
    this._store = store;
    this._picker = picker;
    this._contactDefaults = contactDefaults;
    this._clock = clock ?? systemClock;
    this._isSameSession = gateway.watch();
    this._attachmentUpload = new AttachmentUpload({
      gateway,
      picker,
      clock: this._clock,
      active: () => this.active,
      paused: () => this.paused,
      save: (draft) => store.save(draft),
      changed: () => this.notifyListeners(),
    });
  }

  /** Whoever opened the form still sees it, under the same sign-in. */
  get active(): boolean {
    return !this.disposed && this._isSameSession();
  }

  get editable(): boolean {
    return this.active && !this.busy && this.draft !== undefined && !this.draft.locked;
  }

  /** Of the upload, in bytes a second. */
  get rate(): number {
    return this._attachmentUpload.rate(this.draft?.attachment);
  }

  /** Seconds until the file is with the shop. */
  get eta(): number | undefined {
    const attachment = this.draft?.attachment;
    const { rate } = this;
    return rate > 0 && attachment ? Math.ceil((attachment.size - attachment.offset) / rate) : undefined;
  }

  async initialize({ quietly = false } = {}): Promise<void> {
    if (this.ready || !this.active) return;
    if (this.busy) {
      this.notifyListeners(); // she waits for the one that began without her
      return;
    }
    const begin = async () => {
      const stored = await unlessSpoilt(this._store.read(this.owner, this.formType));
      const schema = await this._anySchema();
      if (!this.active) return;
      if (!schema) throw new AuthFailure(503, 'برای دریافت فرم، اتصال اینترنت را بررسی کنید.');
      this.schema = schema;
      this.draft = stored ?? this._newDraft(schema);
      this.isCutOff ||= this.draft.state === 'uncertain';
      this.ready = true;
      await this._store.save(this.draft);
    };
    await this._work(begin, { quietly });
  }

  /** Reads what an outage has kept back: the form, or the outcome of a submission. Whatever is sent waits for the shopper. */
  async heal(): Promise<void> {
    const { draft } = this;
    if (!this.ready) await this.initialize({ quietly: true });
    else if (draft?.state === 'uncertain') await this._lookAfter(draft);
    else if (this.offline) await this._anySchema(); // another form is shown before this one is sent
    this.notifyListeners();
  }

  stage(stage: number): void {
    if (!this.draft || !this.active || this.busy) return;
    this.draft.stage = clampStage(stage);
    this._scheduleSave();
    this.notifyListeners();
  }

  /** Whatever is changed makes the next submission a new request. */
  change(key: string, value: JsonValue): void {
    const { draft } = this;
    if (!this.editable || !draft) return;
    draft.values = { ...draft.values, [key]: value };
    this.fieldErrors = new Map(
      [...this.fieldErrors].filter(([error]) => error !== key && !error.startsWith(`${key}.`)),
    );
    draft.state = 'editing';
    draft.submittedPayload = undefined;
    draft.requestId = requestUuid();
    this.message = undefined;
    this._scheduleSave();
    this.notifyListeners();
  }

  /** The rows of a list, each with a name of its own that stays while the row is edited. */
  rowsOf(key: string): readonly JsonObject[] {
    const rows = objectList(this.draft && fieldValue(this.draft.values, key));
    if (!this.draft || rows.every((row) => rowId in row)) return rows;
    const named = rows.map((row) => (rowId in row ? row : { ...row, [rowId]: requestUuid() }));
    this.draft.values = { ...this.draft.values, [key]: named };
    return named;
  }

  validate(): boolean {
    const { schema, draft } = this;
    if (!schema || !draft) return false;
    this.fieldErrors = schema.validate(draft.values, draft.attachment !== undefined);
    this.notifyListeners();
    return this.fieldErrors.size === 0;
  }

  async pickFile(): Promise<void> {
    const { draft, schema } = this;
    if (!this.editable || !draft || !schema) return;
    const refused = 'فایل انتخاب نشد. نوع و حجم فایل را بررسی کنید.';
    await this._work(
      async () => {
        const chosen = await this._picker.pick(schema.extensions, schema.maxBytes);
        if (!chosen) return;
        if (!this.active) {
          await this._picker.remove(chosen);
          return;
        }
        const former = draft.attachment;
        this._attach(draft, chosen);
        try {
          await this._store.save(draft);
        } catch (error) {
          this._attach(draft, former);
          await this._picker.remove(chosen);
          throw error;
        }
        this.fieldErrors = new Map([...this.fieldErrors].filter(([key]) => key !== 'attachment'));
        if (!former) return;
        await this._attachmentUpload.cancel(former);
        await this._picker.remove(former);
      },
      { messageOf: (error) => errorMessage(error, refused) },
    );
  }

  async removeFile(): Promise<void> {
    const { draft } = this;
    if (!this.editable || !draft) return;
    const former = draft.attachment;
    this._attach(draft, undefined);
    this.notifyListeners();
    await this._saveOrTell(async () => {
      await this._store.save(draft);
      if (!former) return;
      await this._attachmentUpload.cancel(former);
      await this._picker.remove(former);
    });
    this.notifyListeners();
  }

  /** Stops the upload before its next piece; only the shopper lets it go on. */
  pause(): void {
    this.paused = true;
    if (this.draft?.state === 'uploading') this.draft.state = 'paused';
    this._scheduleSave();
    this.notifyListeners();
  }

  /** True when the shop has accepted the request. */
  async submit(): Promise<boolean> {
    const { draft } = this;
    if (!this.editable || !draft || !this.validate()) return false;
    this.paused = false;
    const submit = async () => {
      try {
        await this._submit(draft);
      } catch (error) {
        if (draft.state === 'uploading') draft.state = 'paused';
        // After this visit, the next one may have written its own draft by now.
        if (this.active) await this._store.save(draft).catch(() => undefined);
        throw error;
      }
    };
    return (await this._work(submit)) && draft.state === 'submitted';
  }

  /**
   * Asks what has become of a submission without an answer, and sends the same again when it has never arrived. True
   * when the shop has accepted it.
   */
  async resolveSubmission(): Promise<boolean> {
    const { draft } = this;
    if (!this.active || this.busy || draft?.state !== 'uncertain') return false;
    this.isCutOff = false;
    const resolve = async () => {
      try {
        await this._readReceipt(draft);
      } catch (error) {
        const { submittedPayload } = draft;
        if (!neverArrived(error) || !submittedPayload) throw error;
        if (this.active) await this._send(draft, submittedPayload);
      }
    };
    await this._work(resolve);
    return this.draft?.state === 'submitted';
  }

  async startNew(): Promise<void> {
    const { draft, schema } = this;
    if (!this.active || this.busy || draft?.state !== 'submitted' || !schema) return;
    const next = this._newDraft(schema);
    this.draft = next;
    this.fieldErrors = new Map();
    this.message = undefined;
    this.notifyListeners();
    await this._saveOrTell(async () => {
      await this._store.save(next);
      if (draft.attachment) await this._picker.remove(draft.attachment);
    });
    this.notifyListeners();
  }

  /** Stores the draft now instead of in a moment. */
  async flush(): Promise<void> {
    this._saveTimer?.cancel();
    if (this.draft) await this._store.save(this.draft);
  }

  override dispose(): void {
    this.paused = true;
    this._saveTimer?.cancel();
    this._attachmentUpload.stopClock();
    super.dispose();
  }

  /** Beside whatever the shopper does: her own press need not wait for it. */
  private async _lookAfter(draft: RequestDraft): Promise<void> {
    try {
      await this._readReceipt(draft);
      this.isCutOff = false;
    } catch (error) {
      this.isCutOff = isPassing(error);
    }
  }

  private async _readReceipt(draft: RequestDraft): Promise<void> {
    const answer = await this._gateway.json('GET', `/requests/${draft.requestId}`);
    if (this.active && draft.state === 'uncertain') await this._receipt(draft, answer);
  }

  /**
   * One operation at a time; a failure becomes the message above the form. True when there was none. `quietly` shows
   * nothing of it unless it has worked.
   */
  private async _work(
    work: () => Promise<void>,
    { messageOf = (error: unknown) => this._messageOf(error), quietly = false } = {},
  ): Promise<boolean> {
    this.busy = true;
    if (!quietly) {
      this.message = undefined;
      this.notifyListeners();
    }
    try {
      await work();
      if (quietly) this.message = undefined;
      return true;
    } catch (error) {
      if (!quietly) this.message = messageOf(error);
      if (this.draft?.state === 'uncertain') this.isCutOff = isPassing(error);
      return false;
    } finally {
      this.busy = false;
      this.notifyListeners();
    }
  }

  /** The form as the shop has it now, else as it was at the last visit. */
  private async _anySchema(): Promise<RequestFormSchema | undefined> {
    try {
      return await this._remoteSchema();
    } catch (error) {
      this.isCutOff = isPassing(error);
      const cached = await unlessSpoilt(this._store.cachedSchema(this.formType));
      this.offline = true;
      return cached;
    }
  }

  private async _remoteSchema(): Promise<RequestFormSchema> {
    const { forms } = await this._gateway.json('GET', '/forms', { authenticated: false });
    const form = objectList(forms).find(({ id }) => id === this.formType);
    if (!form) throw new AuthFailure(404, 'این فرم اکنون در دسترس نیست.');
    const schema = new RequestFormSchema(form);
    if (schema.fields.length === 0 || schema.revision === '')
      throw new FormatError('Incomplete request schema');
    await this._store.cacheSchema(schema);
    this.offline = false;
    this.isCutOff = false;
    return schema;
  }

  private _newDraft(schema: RequestFormSchema): RequestDraft {
    const { formType, owner } = this;
    const contact = contactKeys
      .filter((key) => schema.fields.some((field) => field.key === key))
      .map((key) => [key, this._contactDefaults[key] ?? ''] as const)
      .filter(([, value]) => textForm(value).trim() !== '');
    const values = { ...schema.defaults(), ...Object.fromEntries(contact) };
    return new RequestDraft({ formType, owner, revision: schema.revision, values });
  }

  private async _submit(draft: RequestDraft): Promise<void> {
    const schema = await this._remoteSchema();
    if (!this.active) return;
    this.schema = schema;
    if (draft.revision !== schema.revision) {
      draft.revision = schema.revision;
      await this._store.save(draft);
      this.validate();
      this.message = 'فرم به‌روز شده است. مشخصات را بازبینی و دوباره ثبت کنید.';
      return;
    }
    if (!this.validate() || !(await this._attachmentUpload.run(draft)) || !this.active || this.paused) return;
    const uploadId = draft.attachment?.uploadId;
    const body: JsonObject = {
      request_id: draft.requestId,
      form_type: this.formType,
      schema_revision: schema.revision,
      fields: schema.payload(draft.values),
      ...(uploadId !== undefined && { upload_id: uploadId }),
    };
    draft.submittedPayload = body;
    draft.state = 'uncertain';
    try {
      await this._store.save(draft);
    } catch (error) {
      // It never left: there is nothing to ask the shop about.
      draft.submittedPayload = undefined;
      draft.state = 'editing';
      throw error;
    }
    // Another account must not send it; whoever comes back finds it stored.
    if (this.active) await this._send(draft, body);
  }

  private async _send(draft: RequestDraft, body: JsonObject): Promise<void> {
    try {
      const answer = await this._gateway.json('POST', '/requests', { body });
      if (this.active) await this._receipt(draft, answer);
    } catch (error) {
      if (this.active && error instanceof AuthFailure && isRejection(error)) await this._reopen(draft, error);
      throw error;
    }
  }

  /** The shop refuses what the request says: the shopper mends it, and it becomes a new one. */
  private async _reopen(draft: RequestDraft, { message, body }: AuthFailure): Promise<void> {
    draft.state = 'editing';
    draft.submittedPayload = undefined;
    draft.requestId = requestUuid();
    if (body.code === 'invalid_upload') draft.attachment?.forget();
    if (typeof body.field === 'string')
      this.fieldErrors = new Map([...this.fieldErrors, [body.field, message]]);
    await this._store.save(draft);
  }

  private async _receipt(draft: RequestDraft, { request }: JsonObject): Promise<void> {
    if (!isJsonObject(request) || (request.id ?? null) === null || textForm(request.code) === '')
      throw new FormatError('Submission receipt missing');
    draft.receipt = request;
    draft.state = 'submitted';
    draft.submittedPayload = undefined;
    await this._store.save(draft);
  }

  /** With another file it is another request, and no upload is left to go on with. */
  private _attach(draft: RequestDraft, file: RequestAttachment | undefined): void {
    draft.attachment = file;
    draft.requestId = requestUuid();
    draft.state = 'editing';
  }

  private _messageOf(error: unknown): string {
    const interrupted =
      this.draft?.state === 'uncertain'
        ? 'نتیجه ارسال هنوز مشخص نیست. با بررسی نتیجه، از ثبت تکراری جلوگیری می‌کنیم.'
        : 'ارتباط کامل نشد. پیش‌نویس محفوظ است؛ دوباره تلاش کنید.';
    return errorMessage(error, interrupted);
  }

  private _scheduleSave(): void {
    this._saveTimer?.cancel();
    this._saveTimer = this._clock.after(saveDelayMs, () => {
      void this._saveOrTell(() => this.flush());
    });
  }

  private async _saveOrTell(save: () => Promise<void>): Promise<void> {
    try {
      await save();
    } catch {
      this.message = 'ذخیره پیش‌نویس انجام نشد. دوباره تلاش کنید.';
      this.notifyListeners();
    }
  }
}

function isRejection({ status, body }: AuthFailure): boolean {
  if (status === 409) return body.code === 'schema_changed' || body.code === 'invalid_upload';
  return [400, 413, 415, 422].includes(status);
}

/** What can never be read again counts as none, and must not close the form for good. */
async function unlessSpoilt<T>(record: Promise<T>): Promise<T | undefined> {
  try {
    return await record;
  } catch (error) {
    if (error instanceof UnreadableRecord) return undefined;
    throw error;
  }
}
