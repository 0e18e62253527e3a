import { FormatError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { MiniAppCustomerRoutes } from '../mini-app/mini-app-customer-routes.ts';

/** Whether the shop writes to the shopper in the messenger when an order goes on. */
export interface OrderPreferenceRecord {
  readonly enabled: boolean;
  /** Names this state of the setting; a change says which one it started from. */
  readonly draftId: string;
  /** What the shopper agrees to, in the shop's words. */
  readonly disclosure: string;
}

const longestDisclosure = 512;
const persianLetter = /[\u0621-\u063a\u0641-\u064aپچژکگی]/;
/** Markup, control characters, and those that turn the direction of a text. */
const refused = /[<>\u0000-\u001f\u007f-\u009f\u202a-\u202e\u2066-\u2069]/;

/** Fails for anything but the three members: what the shopper agrees to must be beyond doubt. */
export function readOrderPreference(json: JsonObject): OrderPreferenceRecord {
  const { enabled, draft_id: draftId, disclosure } = json;
  if (
    Object.keys(json).length !== 3 ||
    typeof enabled !== 'boolean' ||
    typeof draftId !== 'string' ||
    !MiniAppCustomerRoutes.validOrderDraft(draftId) ||
    typeof disclosure !== 'string' ||
    [...disclosure].length > longestDisclosure ||
    !persianLetter.test(disclosure) ||
    refused.test(disclosure)
  ) {
    throw new FormatError('Invalid order preference');
  }
  return { enabled, draftId, disclosure };
}
