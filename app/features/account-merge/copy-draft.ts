import { FormatError } from '../../base/errors.ts';
import { isJsonObject, type JsonObject, type JsonValue, objectMap } from '../../base/json.ts';
import { sameJson } from '../../base/same-json.ts';
import { requestUuid } from '../../base/uuid.ts';
import type { DraftKind } from './draft-keys.ts';
import { AbandonedCheckout, MergeDraftFailure } from './merge-draft-failure.ts';

/** Whether somebody has filled in anything of a request: its form is stored as soon as it is looked at. */
export type HasRequest = (draft: JsonObject) => boolean;

interface CopyOptions {
  readonly owner: number;
  readonly newOwner: number;
  readonly hasRequest: HasRequest;
}

type CopyRule = (draft: JsonObject, options: CopyOptions) => JsonObject | undefined;

/**
 * The draft as its new owner gets it; nothing when it holds nothing worth moving. Fails while something of it is
 * on its way to the shop.
 */
export function copyDraft(kind: DraftKind, draft: JsonObject, options: CopyOptions): JsonObject | undefined {
  if (kind !== 'checkout' && draft.owner !== options.owner) throw new FormatError('Draft owner mismatch');
  return rules[kind](draft, options);
}

const rules: Readonly<Record<DraftKind, CopyRule>> = {
  'address-draft': (draft, { newOwner }) => {
    if (isSet(draft.pending)) {
      throw new MergeDraftFailure('ابتدا نتیجه ذخیره نشانی را در بخش نشانی‌ها بررسی کنید.');
    }
    const { working, server } = draft;
    if (!isJsonObject(working) || !isJsonObject(server)) throw new FormatError('Invalid address draft');
    return sameJson(working, server) ? undefined : { ...draft, owner: newOwner };
  },

  'request-draft': (draft, { newOwner, hasRequest }) => {
    if (!isEmpty(draft.receipt)) return undefined;
    const attachment = objectMap(draft.attachment);
    const isAtRest =
      (draft.state === 'editing' || draft.state === 'paused') &&
      !isSet(draft.submitted_payload) &&
      !isSet(attachment.upload_id);
    if (!isAtRest) {
      throw new MergeDraftFailure('ابتدا نتیجه درخواست یا بارگذاری فایل را در بخش خدمات بررسی کنید.');
    }
    if (isEmpty(attachment) && !hasRequest(draft)) return undefined;
    return {
      ...draft,
      owner: newOwner,
      request_id: requestUuid(),
      state: 'editing',
      ...(!isEmpty(attachment) && { attachment: { ...attachment, request_id: requestUuid() } }),
    };
  },

  messages: (draft, { newOwner }) => {
    const { pending, draft: text, ticket } = objectMap(draft.value);
    if (!isEmpty(pending)) {
      throw new MergeDraftFailure('ابتدا نتیجه ارسال پیام را در مرکز پیام بررسی کنید.');
    }
    // Of a text that was deleted again its empty fields are left.
    if (Object.values(objectMap(text)).every((field) => field === '')) return undefined;
    if (!isEmpty(ticket)) {
      throw new MergeDraftFailure('پیش‌نویس پاسخ دارید؛ ابتدا آن را در مرکز پیام تکمیل کنید.');
    }
    return { ...draft, owner: newOwner };
  },

  checkout: (draft, { owner }) => {
    // A former version kept orders on record whose business is done.
    if (draft.order_settled === true) return undefined;
    if (isSet(draft.operation)) {
      throw new MergeDraftFailure('ابتدا نتیجه سفارش قبلی را در سبد خرید بررسی کنید.');
    }
    if (!isEmpty(draft.billing) || !isEmpty(draft.shipping)) throw new AbandonedCheckout(owner);
    return undefined;
  },
};

function isSet(value: JsonValue | undefined): boolean {
  return (value ?? null) !== null;
}

/** A missing object counts as an empty one. */
function isEmpty(value: JsonValue | undefined): boolean {
  return Object.keys(objectMap(value)).length === 0;
}
