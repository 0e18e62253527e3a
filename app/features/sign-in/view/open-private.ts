import type { AppState } from '../../../app-state/app-state.ts';
import type { AccountPage } from '../../../app-state/page.ts';
import type { PageContext } from '../../../app-state/page-context.ts';
import { requireSignedIn } from './require-signed-in.ts';

/** Opens a page that belongs to an account, after the sign-in page when nobody is signed in. */
export async function openPrivate(
  context: PageContext,
  hub: AppState,
  page: AccountPage,
  unavailable?: string,
): Promise<void> {
  if ((await requireSignedIn(context, hub, unavailable)) && context.isCurrent) context.pages.open(page);
}
