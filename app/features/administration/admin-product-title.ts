import { isInteger, type JsonObject } from '../../base/json.ts';
import { adminFailure } from './admin-failure.ts';

/** The title of a product as the shop keeps it, and the state of it that an edit starts from. */
export interface AdminProductTitle {
  readonly id: number;
  readonly title: string;
  readonly revision: string;
}

export const longestTitle = 512;

/** A title counts by its code points: a character beyond the basic plane is one. */
export function titleLength(title: string): number {
  return [...title].length;
}

export function parseAdminTitle(answer: JsonObject, productId: number): AdminProductTitle {
  const { id, title, revision } = answer;
  const valid =
    isInteger(id) &&
    id === productId &&
    typeof title === 'string' &&
    title.trim() !== '' &&
    titleLength(title) <= longestTitle &&
    typeof revision === 'string' &&
    /^[A-Za-z0-9:_.-]{1,160}$/.test(revision);
  if (!valid) throw adminFailure(502);
  return { id, title, revision };
}
