import type { Pages } from '../../../app-state/pages.ts';

/** Leads through the merge of two accounts; true when they are one. */
export async function showAccountMerge(context: { readonly pages: Pages }): Promise<boolean> {
  return (await context.pages.open({ kind: 'accountMerge' }).result) === true;
}
