import type { AppState } from '../../../app-state/app-state.ts';
import { showNotAvailable } from '../../../design/toasts/show-not-available.ts';
import type { ViewContext } from '../../../design/view-context.ts';

/** Leads through the merge of two accounts; true when they are one. */
export async function showAccountMerge(context: ViewContext, _state: AppState): Promise<boolean> {
  showNotAvailable(context, 'بررسی ادغام حساب');
  return false;
}
