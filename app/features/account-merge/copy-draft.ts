import { FormatError } from '../../base/errors.ts';
import { isJsonObject, type JsonObject, type JsonValue, objectMap, textForm } from '../../base/json.ts';
import { sameJson } from '../../base/same-json.ts';
import { requestUuid } from '../../base/uuid.ts';
import type { DraftKind } from './draft-keys.ts';
import { AbandonedCheckout, MergeDraftFailure, OpenOrder } from './merge-draft-failure.ts';

/** What is known of drafts beyond their own texts. */
export interface DraftFacts {
  /** Whether somebody has filled in anything of a request: its form is stored as soon as it is looked at. */
  hasRequest(draft: JsonObject): boolean;
  /** The shop has told that it took the order, or that it never will. */
  orderOutcome(operationId: string): 'taken' | 'refused' | undefined;
}

interface CopyOptions {
  readonly owner: number;
  readonly newOwner: number;
  readonly facts: DraftFacts;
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

  'request-draft': (draft, { newOwner, facts }) => {
    if (!isEmpty(draft.receipt)) return undefined;
    const attachment = objectMap(draft.attachment);
    const isAtRest =
      (draft.state === 'editing' || draft.state === 'paused') &&
      !isSet(draft.submitted_payload) &&
      !isSet(attachment.upload_id);
    if (!isAtRest) {
      throw new MergeDraftFailure('ابتدا نتیجه درخواست یا بارگذاری فایل را در بخش خدمات بررسی کنید.');
    }
    if (isEmpty(attachment) && !facts.hasRequest(draft)) return undefined;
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

  checkout: (draft, { owner, newOwner, facts }) => {
    const standing = orderStanding(draft, facts);
    if (standing === 'open') throw new OpenOrder(operationIdOf(draft), owner !== newOwner);
    // The address of an order that was placed stands there still.
    const isBegun =
      standing === 'seen'
        ? orderChoices.some((key) => isSet(draft[key]))
        : standing !== 'taken' && !(isEmpty(draft.billing) && isEmpty(draft.shipping));
    if (isBegun) throw new AbandonedCheckout(owner);
    return undefined;
  },
};

/** What was chosen for one order only, and is written down as long as that is not placed. */
const orderChoices = ['payment_method', 'shipping_methods', 'customer_note'] as const;

/**
 * How the order stands that was sent last from a checkout. The receipt of one that is `seen` was before the shopper's
 * eyes, and she may have begun another purchase since.
 */
export function orderStanding(
  draft: JsonObject,
  { orderOutcome }: Pick<DraftFacts, 'orderOutcome'>,
): 'none' | 'open' | 'seen' | 'taken' | 'refused' {
  if (!isSet(draft.operation)) return 'none';
  if (draft.receipt_seen === true) return 'seen';
  return isSet(draft.rejection) ? 'refused' : (orderOutcome(operationIdOf(draft)) ?? 'open');
}

function operationIdOf({ operation }: JsonObject): string {
  return textForm(objectMap(operation).operation_id);
}

function isSet(value: JsonValue | undefined): boolean {
  return (value ?? null) !== null;
}

/** A missing object counts as an empty one. */
function isEmpty(value: JsonValue | undefined): boolean {
  return Object.keys(objectMap(value)).length === 0;
}
