import type { ViewContext } from '../view-context.ts';
import { ZvToast } from './toast.ts';

/** Tells the shopper that this version does not have yet what she has asked for. */
export function showNotAvailable(context: ViewContext, what: string): void {
  ZvToast.show(context, `${what} هنوز فعال نیست.`, { key: what });
}
