import type { Clock } from '../../base/clock.ts';
import { FormatError, TimeoutError } from '../../base/errors.ts';
import { intValue, type JsonObject, textForm } from '../../base/json.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { isForgotten } from '../../data/shop-failures.ts';
import type { RequestAttachment } from './request-attachment.ts';
import type { RequestDraft } from './request-draft.ts';
import type { NativeRequestFilePicker } from './request-file-picker.ts';
import type { AuthRequestGateway } from './request-gateway.ts';

const largestChunk = 524_288;
/** Smaller pieces would help no line on which this one does not arrive in time. */
const smallestChunk = 32_768;
/** A piece that is with the shop so soon may be followed by one of twice the size. */
const quickMs = 5000;

interface UploadOwner {
  readonly gateway: AuthRequestGateway;
  readonly picker: NativeRequestFilePicker;
  readonly clock: Clock;
  /** The shopper who began it still sees it. */
  readonly active: () => boolean;
  readonly paused: () => boolean;
  readonly save: (draft: RequestDraft) => Promise<void>;
  readonly changed: () => void;
}

/** Resumable upload of a request's file, piece by piece from wherever the last try has ended. */
export class AttachmentUpload {
  private readonly _owner: UploadOwner;
  private _startedAt: number | undefined;
  private _endedAt: number | undefined;
  private _startOffset = 0;
  /** What the line has shown to bring to the shop before its answer is given up. */
  private _pieceSize = largestChunk;

  constructor(owner: UploadOwner) {
    this._owner = owner;
  }

  /** Bytes in a second, of the running or the last upload. */
  rate(attachment: RequestAttachment | undefined): number {
    if (this._startedAt === undefined) return 0;
    const elapsed = Math.floor((this._endedAt ?? this._owner.clock.monotonic()) - this._startedAt);
    return elapsed === 0 ? 0 : ((attachment?.offset ?? 0) - this._startOffset) / (elapsed / 1000);
  }

  stopClock(): void {
    this._endedAt ??= this._owner.clock.monotonic();
  }

  /** Tells the shop that a file is no longer wanted. It forgets unfinished ones by itself, too. */
  async cancel({ uploadId }: RequestAttachment): Promise<void> {
    const { active, gateway } = this._owner;
    if (uploadId === undefined || !active()) return;
    await gateway.json('DELETE', `/uploads/${uploadId}`).catch(() => undefined);
  }

  /** True when the shop has the whole file and has verified it, false when the upload was stopped. */
  async run(draft: RequestDraft): Promise<boolean> {
    const { attachment } = draft;
    if (!attachment) return true;
    const { picker, active, paused, save, changed } = this._owner;
    if (!(await picker.exists(attachment)))
      throw new AuthFailure(422, 'فایل روی دستگاه پیدا نشد؛ آن را دوباره انتخاب کنید.');
    if (!active()) return false;
    const session = await this._session(draft, attachment);
    if (session === 'gone') return this.run(draft);
    if (!session || !active()) return false;
    acknowledge(attachment, session);
    draft.state = paused() ? 'paused' : 'uploading';
    await save(draft);
    const chunkSize = Math.min(largestChunk, Math.max(1, intValue(session.chunk_size, largestChunk)));

    this._startOffset = attachment.offset;
    this._startedAt = this._owner.clock.monotonic();
    this._endedAt = undefined;
    changed();
    try {
      while (attachment.offset < attachment.size && !paused() && active()) {
        const { offset, size } = attachment;
        const length = Math.min(size - offset, chunkSize, this._pieceSize);
        const bytes = await picker.readChunk(attachment, offset, length);
        if (!active() || paused()) break;
        const { answer, isLate } = await this._sendInTime(attachment, bytes);
        if (!active()) return false;
        acknowledge(attachment, answer, isLate ? undefined : offset + length);
        await save(draft);
        changed();
      }
    } finally {
      this.stopClock();
    }
    if (paused() || !active()) return false;
    if (attachment.state !== 'complete') throw new FormatError('File digest verification is not complete');
    return true;
  }

  /** On a slow line a piece may be too large to arrive in time: then the shop tells what it has, and smaller ones follow. */
  private async _sendInTime(
    { uploadId, offset, size }: RequestAttachment,
    bytes: Uint8Array,
  ): Promise<{ answer: JsonObject; isLate: boolean }> {
    const { gateway, active, clock } = this._owner;
    const path = `/uploads/${uploadId}`;
    const began = clock.monotonic();
    try {
      const answer = await gateway.uploadChunk(path, bytes, offset, size);
      if (clock.monotonic() - began < quickMs) this._pieceSize = Math.min(largestChunk, this._pieceSize * 2);
      return { answer, isLate: false };
    } catch (error) {
      if (!(error instanceof TimeoutError) || bytes.length <= smallestChunk || !active()) throw error;
      this._pieceSize = Math.max(smallestChunk, Math.floor(bytes.length / 4));
      return { answer: await gateway.json('GET', path), isLate: true };
    }
  }

  /** What the shop has of the file; nothing when nobody wants to know any more. */
  private async _session(
    draft: RequestDraft,
    attachment: RequestAttachment,
  ): Promise<JsonObject | 'gone' | undefined> {
    const { gateway, active, save } = this._owner;
    if (attachment.uploadId === undefined) {
      const { requestId, name, size, sha256 } = attachment;
      const body = { request_id: requestId, form_type: draft.formType, filename: name, size, sha256 };
      const opened = await gateway.json('POST', '/uploads', { body });
      if (!active()) return undefined;
      const id = textForm(opened.upload_id);
      if (!/^[a-zA-Z0-9_-]{1,100}$/.test(id)) throw new FormatError('Invalid upload identity');
      attachment.uploadId = id;
      return opened;
    }
    try {
      return await gateway.json('GET', `/uploads/${attachment.uploadId}`);
    } catch (error) {
      if (!isForgotten(error)) throw error;
      if (!active()) return undefined;
      attachment.forget();
      await save(draft);
      return active() ? 'gone' : undefined;
    }
  }
}

/** Believes an acknowledgement only when it fits the file and what was sent of it. */
function acknowledge(attachment: RequestAttachment, answer: JsonObject, expected?: number): void {
  const offset = intValue(answer.offset, -1);
  const fits =
    textForm(answer.upload_id) === attachment.uploadId &&
    intValue(answer.size, -1) === attachment.size &&
    offset >= 0 &&
    offset <= attachment.size &&
    (expected === undefined || offset === expected);
  if (!fits) throw new FormatError('Upload acknowledgement mismatch');
  const { state } = answer;
  if ((state !== 'uploading' && state !== 'complete') || (state === 'complete' && offset < attachment.size))
    throw new FormatError('Upload was not verified');
  attachment.offset = offset;
  attachment.state = state;
}
