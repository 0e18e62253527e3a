/*
 * Takes a shopper's report on a gallery photo from typed words to a confirmed outcome. `submit`
 * fixes the request id and the words in the draft, then `_exchange` fetches a nonce and either
 * sends the report or, once a receipt is held, asks for its status. What must outlive the dialog
 * lies in the draft; this object keeps only the running flag and the last error. Listeners are
 * told when a submit starts and when it ends.
 */
import { ChangeNotifier } from '../../base/change-notifier.ts';
import { FormatError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { hex, secureBytes } from '../../base/random.ts';
import { GalleryReportException } from '../../data/gallery-report-exception.ts';
import type { GalleryPhotoTarget } from '../../domain/gallery-photo-target.ts';
import type { GalleryReportDraft, ReportStatus } from './gallery-report-draft.ts';

/** Asks the shop for a nonce, or sends it a report; fails with a `GalleryReportException` when it refuses. */
export type SendReport = (report?: JsonObject) => Promise<JsonObject>;

/**
 * Counted after trimming, so spaces don't help a short text over it.
 */
const shortest = 3;
export const longestReport = 2000;

const failures: Readonly<Record<string, string>> = {
  media_identity_conflict: 'این نسخه از تصویر تغییر کرده است. گزارش را برای تصویر فعلی باز کنید.',
  report_rate_limited: 'تعداد گزارش‌ها زیاد است. کمی بعد دوباره تلاش کنید.',
  report_invalid_text: 'لطفاً توضیح گزارش را بررسی کنید.',
};
const unconfirmed = 'ثبت گزارش تأیید نشد. متن شما محفوظ است.';

/**
 * The keys are also the list of statuses that `isStatus` accepts from the shop.
 */
const outcomes: Readonly<Record<ReportStatus, string>> = {
  accepted: 'گزارش تصویر ثبت شد.',
  queued: 'گزارش در صف ارسال است.',
  failed: 'ارسال گزارش انجام نشد. متن شما محفوظ است.',
};

/** Sends a report on a photo with an idempotency key: it counts once, however often it has to be sent. */
export class PhotoReport extends ChangeNotifier {
  private readonly _target: GalleryPhotoTarget;
  private readonly _draft: GalleryReportDraft;
  private readonly _send: SendReport;
  private _sending = false;
  private _error: string | undefined;

  constructor(target: GalleryPhotoTarget, draft: GalleryReportDraft, send: SendReport) {
    super();
    this._target = target;
    this._draft = draft;
    this._send = send;
  }

  get text(): string {
    return this._draft.fieldText;
  }

  get status(): ReportStatus | undefined {
    return this._draft.status;
  }

  get sending(): boolean {
    return this._sending;
  }

  /** As long as the outcome of a report is open, its words stay as they are. */
  get isReadOnly(): boolean {
    return this._sending || this._draft.requestId !== undefined;
  }

  /** What there is to say to the shopper. */
  get message(): string | undefined {
    // An error hides the last known status until the next submit clears it.
    return this._error ?? (this.status && outcomes[this.status]);
  }

  get canSubmit(): boolean {
    // A queued report needs no words, since submitting it only asks for the status.
    return !this._sending && (this.status === 'queued' || this.text.trim().length >= shortest);
  }

  edit(text: string): void {
    this._draft.fieldText = text;
    this.notifyListeners();
  }

  /** Sends the report, or asks what has become of it. Never fails: `message` tells. */
  async submit(): Promise<void> {
    const draft = this._draft;
    const text = draft.fieldText.trim();
    // With a request id the length no longer matters: the words that count are those in
    // `sentText`.
    if (this._sending || (draft.requestId === undefined && text.length < shortest)) return;
    this._sending = true;
    this._error = undefined;
    // `??=` keeps the id and the words of an unfinished attempt, so a retry repeats the same
    // report. 16 bytes make 32 hex digits.
    draft.requestId ??= hex(secureBytes(16));
    draft.sentText ??= text;
    this.notifyListeners();
    try {
      await this._exchange(draft.requestId, draft.sentText);
    } catch (error) {
      const code = error instanceof GalleryReportException ? error.code : '';
      // This refusal is about the words themselves, so they're unlocked and the corrected text
      // gets a new id. After other errors the id stays.
      if (code === 'report_invalid_text') {
        draft.requestId = undefined;
        draft.sentText = undefined;
      }
      // Errors without a known code, a lost connection or a `FormatError` among them, end in the
      // same message that nothing is confirmed.
      this._error = (Object.hasOwn(failures, code) && failures[code]) || unconfirmed;
    }
    this._sending = false;
    this.notifyListeners();
  }

  private async _exchange(requestId: string, text: string): Promise<void> {
    // Asked for on each attempt; a nonce is never kept for the next one.
    const { nonce } = await this._send();
    if (!isHex(nonce, 10)) throw new FormatError('Missing report nonce');
    const draft = this._draft;
    const { productId, pictureKey, source } = this._target;
    const answer = await this._send({
      nonce,
      request_id: requestId,
      ...(draft.receipt === undefined
        ? {
            operation: 'report',
            product_id: productId,
            picture_key: pictureKey,
            source: source.toString(),
            text,
          }
        : { operation: 'status', receipt: draft.receipt }),
    });
    const { status, receipt } = answer;
    // Checked before the draft is touched, so an answer to another request changes nothing.
    if (answer.request_id !== requestId || !isStatus(status))
      throw new FormatError('Unverified report result');
    if (status === 'queued') {
      // Without a valid receipt the status isn't stored either, and the next submit sends the full
      // report again under the same id.
      if (!isHex(receipt, 64)) throw new FormatError('Unverified report receipt');
      draft.receipt = receipt;
    } else {
      draft.settle();
      // A failed report keeps its words, so that the shopper can send them again.
      if (status === 'accepted') draft.fieldText = '';
    }
    // Set after `settle`, so the answer's status is what stands in the end.
    draft.status = status;
  }
}

function isStatus(value: unknown): value is ReportStatus {
  // `hasOwn` keeps inherited names such as `toString` from passing as a status.
  return typeof value === 'string' && Object.hasOwn(outcomes, value);
}

function isHex(value: unknown, digits: number): value is string {
  return typeof value === 'string' && value.length === digits && /^[a-f0-9]+$/.test(value);
}
