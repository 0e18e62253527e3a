import type { AppState } from '../../../app-state/app-state.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import type { ViewContext } from '../../../design/view-context.ts';

/** Leads through the merge of two accounts; true when they are one. This version can't yet, and says so. */
export async function showAccountMerge(context: ViewContext, _state: AppState): Promise<boolean> {
  ZvToast.show(context, 'بررسی ادغام حساب هنوز فعال نیست.', { key: 'account-merge' });
  return false;
}
