import { isInteger, type JsonObject } from '../../base/json.ts';
import { adminFailure } from './admin-failure.ts';

/** The title of a product as the shop keeps it, and the state of it that an edit starts from. */
export interface AdminProductTitle {
  readonly id: number;
  readonly title: string;
  readonly revision: string;
}

const longest = 512;

/** A text that can become a title. */
export function isTitle(text: string): boolean {
  return text !== '' && isShort(text) && !/[\x00-\x1f\x7f<>]/.test(text);
}

export function parseAdminTitle(answer: JsonObject, productId: number): AdminProductTitle {
  const { id, title, revision } = answer;
  const valid =
    isInteger(id) &&
    id === productId &&
    typeof title === 'string' &&
    title.trim() !== '' &&
    isShort(title) &&
    typeof revision === 'string' &&
    /^[A-Za-z0-9:_.-]{1,160}$/.test(revision);
  if (!valid) throw adminFailure(502);
  return { id, title, revision };
}

/** Counted by code points: a character beyond the basic plane is one. */
function isShort(title: string): boolean {
  return [...title].length <= longest;
}
